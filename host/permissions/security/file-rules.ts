import type { FileRules } from "../../../shared/approvals/security-center.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

export interface FileRulesInForce extends FileRules {
  /** Guarded like the built-in places of keys. */
  sensitive?: string[];
}

/** The user's rules, and this installation's own files: its keys, and the document that says what the agent may do. */
export function fileRulesOf(host: CorvantaBackendHost): Required<FileRulesInForce> {
  const sensitive = [host.storageFile, ...(host.options.keyPaths ?? [])];
  return { ...host.securityCenterSettings.get().files, sensitive };
}

import type { AppStorageLayout } from "./core/storage/app-storage-layout.ts";
import type { SecretBox } from "./core/storage/secret-box.ts";

/** What the desktop shell hands to the host. Everything is optional: a missing service is one that says so when used. */
export interface HostOptions {
  storageLayout?: AppStorageLayout;
  /** Seals keys and tokens before they reach a file. */
  secretBox?: SecretBox;
  /** Whether this run writes the task log and the evaluation log, and the folder that holds both. */
  debugLogEnabled?: boolean;
  evaluationLogEnabled?: boolean;
  debugLogRoot?: string;
  /** Makes the folder that a newly connected account works in, and answers it. */
  defaultAccountWorkspace?(): Promise<string>;
  /** Background automation starts unless this is false. */
  backgroundAutomationEnabled?: boolean;
}

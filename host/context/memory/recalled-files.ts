import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { RecallOptions } from "./recall.ts";

const largestFileBytes = 64 * 1024;

/** Recall reads small text files, and only those that the model could read without a question to the user. */
export function recalledFiles(host: CorvantaBackendHost): RecallOptions {
  return {
    canReadArtifact: (workspacePath, path) => !host.findProjectFile(workspacePath, path, largestFileBytes).refusal,
    async readArtifact(path, workspacePath) {
      const { bytes } = await host.readProjectFile(workspacePath, path, largestFileBytes);
      return !bytes || bytes.includes(0) ? null : new TextDecoder("utf-8", { fatal: true }).decode(bytes);
    },
  };
}

import { statSync } from "node:fs";
import { readFile } from "node:fs/promises";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { RecallOptions } from "./recall.ts";

const largestFileBytes = 64 * 1024;

/** Recall reads small text files, and only those that the model could read without a question to the person. */
export function recalledFiles(host: CorvantaBackendHost): RecallOptions {
  return {
    canReadArtifact(workspacePath, path) {
      const call = { id: "memory-recall", name: "read_file", input: { path } };
      try {
        const stats = statSync(path);
        const isSmallFile = stats.isFile() && stats.size <= largestFileBytes;
        return isSmallFile && host.fileOperation(call, workspacePath)?.assessment.decision === "allow";
      } catch {
        // A file that is gone, or that the policy can't judge, is not recalled.
        return false;
      }
    },
    async readArtifact(path) {
      const text = new TextDecoder("utf-8", { fatal: true }).decode(await readFile(path));
      return text.includes("\0") ? null : text;
    },
  };
}

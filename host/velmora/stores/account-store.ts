/*
 * Keeps the state of the account as a JSON file and refuses to write anything that looks like a
 * credential. Reading may also turn to a legacy path, while writing and clearing touch only the
 * main one. Clearing leaves a marker in the file instead of deleting it, and a read of that marker
 * gives null. Failures of the files come out as one error type, with the cause attached.
 */
import type { VelmoraAccountState } from "../account/account-records.ts";
import { containsSecretProperty, parsePersistedState } from "./persisted-state.ts";
import { VelmoraAccountStoreError } from "./store-errors.ts";
import { disconnectedMarker, privateFiles, readFirst, type StoreFiles } from "./store-files.ts";

/** Keeps the connected account with its models; its key lies in the credential store. */
export interface VelmoraAccountStore {
  /** Null when there is no account, or no valid one. */
  read(): Promise<VelmoraAccountState | null>;
  write(state: VelmoraAccountState): Promise<VelmoraAccountState>;
  clear(): Promise<void>;
}

const recovery = {
  holds: { "zh-CN": "Velmora 账户信息", "en-US": "The details of your Velmora account" },
  // The marker is let through first, because parsePersistedState gives null for it just as for
  // damaged text. Only the latter may throw here.
  parse(text: string) {
    if (text !== disconnectedMarker && !parsePersistedState(text)) throw new Error("The account state is damaged.");
  },
  otherwise: disconnectedMarker,
};

export function createVelmoraAccountStore(
  filePath: string,
  dependencies: { files?: StoreFiles; legacyFilePath?: string | undefined } = {},
): VelmoraAccountStore {
  const { files = privateFiles, legacyFilePath } = dependencies;
  // Returns a handler for catch, so each operation can name its own message.
  const unavailable = (message: string) => (cause: unknown) => {
    throw new VelmoraAccountStoreError("unavailable", message, cause);
  };
  return {
    async read() {
      const content = await readFirst(files, [filePath, legacyFilePath], recovery).catch(
        unavailable("Unable to read Velmora account state."),
      );
      return content === undefined ? null : parsePersistedState(content);
    },
    async write(state) {
      // Checked before anything is written, so a refused state leaves the file as it was.
      if (containsSecretProperty(state)) {
        throw new VelmoraAccountStoreError("secret_rejected", "Velmora account state must not contain credentials.");
      }
      // Members are picked by name, so anything else on the state stays out of the file. An
      // undefined one is left out by JSON.stringify.
      const { credentialFingerprint, account, catalog, defaults, selectedModelIds } = state;
      const document = { version: 1, credentialFingerprint, account, catalog, defaults, selectedModelIds };
      await files
        .write(filePath, `${JSON.stringify(document, null, 2)}\n`)
        .catch(unavailable("Unable to save Velmora account state."));
      // The caller gets a copy, so changing the result doesn't change the state that was passed
      // in.
      return structuredClone(state);
    },
    clear: () => files.write(filePath, disconnectedMarker).catch(unavailable("Unable to clear Velmora account state.")),
  };
}

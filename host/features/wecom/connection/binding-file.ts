// The one published login: which folder holds it, and whose it is.
import { lstat, readFile, rm } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import { z } from "zod";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { digestOf } from "../json.ts";
import { stableIdentity, type WecomIdentity } from "../runtime/identity.ts";

/**
 * The generation becomes a folder name in configRootOf, so requiring a uuid keeps separators and
 * dots from a damaged file out of the path.
 */
const WecomActiveBinding = z.object({
  version: z.literal(1),
  configRoot: z.string(),
  generation: z.uuid(),
  identity: z.custom<WecomIdentity>(),
  fingerprint: z.string(),
});
export type WecomActiveBinding = z.infer<typeof WecomActiveBinding>;

/**
 * Encoding the parts as a JSON array keeps their borders, so "ab" and "c" don't give the same
 * digest as "a" and "bc".
 */
const fingerprintOf = (...parts: string[]) => digestOf(JSON.stringify(parts));

export const accountFingerprintOf = (identity: WecomIdentity): string => fingerprintOf(stableIdentity(identity));

export const disconnectedFingerprint = (situation: string): string => fingerprintOf("disconnected", situation);

export const configRootOf = (stateRoot: string, generation: string): string =>
  resolve(stateRoot, "attempts", generation, "config");

export function bindingOf(stateRoot: string, generation: string, identity: WecomIdentity): WecomActiveBinding {
  const configRoot = configRootOf(stateRoot, generation);
  // The generation makes a new login of the same user differ from the last one.
  // accountFingerprintOf leaves it out, which is why that value survives a new login.
  const fingerprint = fingerprintOf(stableIdentity(identity), generation, configRoot);
  return { version: 1, configRoot, generation, identity, fingerprint };
}

const activePath = (stateRoot: string) => join(stateRoot, "active.json");

export async function readActive(stateRoot: string): Promise<WecomActiveBinding | null> {
  try {
    const binding = WecomActiveBinding.parse(JSON.parse(await readFile(activePath(stateRoot), "utf8")));
    const config = configRootOf(stateRoot, binding.generation);
    // lstat doesn't follow links, so a symbolic link in place of config, its generation folder or
    // attempts isn't a directory and voids the binding. A missing folder throws and ends in the
    // catch.
    const folders = await Promise.all([config, dirname(config), dirname(dirname(config))].map((path) => lstat(path)));
    // The stored path must be the one derived from the current state root, so a binding copied to
    // another root doesn't count.
    return resolve(binding.configRoot) === config && folders.every((folder) => folder.isDirectory()) ? binding : null;
  } catch {
    // A missing or damaged file is no binding; the next login replaces it.
    return null;
  }
}

export const writeActive = (stateRoot: string, binding: WecomActiveBinding): Promise<void> =>
  writeFileAtomic(activePath(stateRoot), JSON.stringify(binding), { mode: 0o600 });

/** Removes the folder with the login's credentials, and the binding if it names that folder. */
export async function removeLogin(stateRoot: string, generation: string): Promise<void> {
  // This has to come before the folder is removed. readActive returns null once the folder is
  // gone, so the comparison would fail and active.json would stay behind.
  if ((await readActive(stateRoot))?.generation === generation) await rm(activePath(stateRoot), { force: true });
  // Removes the whole generation folder, not just the config folder inside it.
  await rm(dirname(configRootOf(stateRoot, generation)), { recursive: true, force: true });
}

export async function removeAllLogins(stateRoot: string): Promise<void> {
  // The binding goes first, so a removal of the folders that fails halfway leaves no file that
  // still presents a login as active.
  await rm(activePath(stateRoot), { force: true });
  await rm(join(stateRoot, "attempts"), { recursive: true, force: true });
}

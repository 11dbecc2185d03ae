/*
 * Works out where the application keeps its data, as paths alone, without touching the disk.
 * `resolveLocalAppRoot` finds the base folder for the platform, and a caller passes a base as
 * `localRoot` to `createAppStorageLayout`. That settles the mode first, then derives one root for
 * the installation and one for the user, and the returned functions join their folder names onto
 * these. Identifiers are checked before they become part of a path, so a bad one throws instead of
 * naming a folder elsewhere.
 */
import { homedir } from "node:os";
import { isAbsolute, join, posix, relative, resolve, win32 } from "node:path";

const applicationFolder = "Quenvara";

/** Where releases before the per-plugin folders kept a plugin's data, below the local app root. */
export const LEGACY_PLUGIN_ROOTS: ReadonlyMap<string, string> = new Map([
  ["agenda", "agenda"],
  ["field-sales", "field-sales"],
]);

export interface LocalAppRootOptions {
  platform?: NodeJS.Platform;
  homeDirectory?: string;
  /** The folder that Windows names for local data; a member without a value says that there is none. */
  localAppData?: string | undefined;
}

export function resolveLocalAppRoot(options: LocalAppRootOptions = {}): string {
  const { platform = process.platform, homeDirectory = homedir() } = options;
  // `posix` and `win32` are named outright, so the result follows the `platform` option and not
  // the system that runs the code.
  if (platform === "darwin") return posix.join(homeDirectory, "Library", "Application Support", applicationFolder);
  if (platform !== "win32") throw new Error(`Unsupported desktop platform: ${platform}`);
  // A member that is present but undefined keeps the environment from being read; only one left
  // out altogether falls back to `LOCALAPPDATA`.
  const localAppData = "localAppData" in options ? options.localAppData : process.env.LOCALAPPDATA;
  // With `||`, an empty value also leads to the folder below the home directory.
  return win32.join(localAppData || win32.join(homeDirectory, "AppData", "Local"), applicationFolder);
}

/** In legacy mode all users and installations share the local app root; namespaced, each has a folder of its own. */
export type StorageMode = "legacy" | "namespaced";

export interface AppStorageLayoutOptions {
  localRoot: string;
  /** The data folder of older releases. */
  legacyUserDataRoot?: string;
  /**
   * Falls back to the working directory.
   */
  workspaceRoot?: string;
  temporaryRoot?: string;
  mode?: StorageMode;
  /** A second name of `mode`. */
  compatibility?: StorageMode;
  installationId?: string;
  corvantaUserId?: string;
}

/** Every folder in which a store keeps its data. It only names them: whoever writes makes the folder. */
export type AppStorageLayout = ReturnType<typeof createAppStorageLayout>;

export function createAppStorageLayout(options: AppStorageLayoutOptions) {
  // Resolved once, along with the other roots, so a later change of the working directory doesn't
  // move any folder of this layout.
  const localRoot = resolve(options.localRoot);
  const legacyUserDataRoot = resolve(options.legacyUserDataRoot ?? localRoot);
  const workspaceExportRoot = resolve(options.workspaceRoot ?? process.cwd());
  // Lies directly below the local root by default, so namespaced users share it.
  const temporaryRoot = resolve(options.temporaryRoot ?? join(localRoot, "temporary"));
  const mode = storageMode(options);
  const { installationRoot, userRoot } = ownerRoots(localRoot, mode, options);

  const pluginRoot = (pluginId: string) => {
    // Checked before the lookup, in either mode, and thereby for each plugin folder below, since
    // they are all built on this function.
    requireSafeIdentifier(pluginId, "pluginId");
    // In legacy mode "agenda" gives `<localRoot>/agenda`, while a plugin not in the map gives
    // `<localRoot>/plugins/<id>`. Namespaced mode skips the map.
    const legacyRoot = mode === "legacy" ? LEGACY_PLUGIN_ROOTS.get(pluginId) : undefined;
    return legacyRoot === undefined ? join(userRoot, "plugins", pluginId) : join(localRoot, legacyRoot);
  };
  const pluginJobsRoot = (pluginId: string) => join(pluginRoot(pluginId), "jobs");

  return Object.freeze({
    installationIdentityFile: () => join(localRoot, "identity", "installation.json"),
    systemComponentsRoot: () => join(installationRoot, "components"),
    systemRuntimeRoot: (runtimeId: string) =>
      join(installationRoot, "runtimes", requireSafeIdentifier(runtimeId, "runtimeId")),
    // In legacy mode this is the same folder as `userLogRoot`, because both roots are then the
    // local root.
    systemLogRoot: () => join(installationRoot, "logs"),
    legacyStateRoot: () => join(legacyUserDataRoot, "state"),
    legacyCredentialRoot: () => legacyUserDataRoot,
    legacyWikiRoot: () => join(localRoot, "corvanta-wiki"),
    userCredentialRoot: () => join(userRoot, "credentials"),
    userStateRoot: () => join(userRoot, "state"),
    userLogRoot: () => join(userRoot, "logs"),
    userWikiRoot: () => join(userRoot, "corvanta-wiki"),
    userMeetingRoot: () => join(userRoot, "meetings"),
    userAgendaRoot: () => join(userRoot, "agenda"),
    userFieldSalesRoot: () => join(userRoot, "field-sales"),
    userArtifactsRoot: () => join(userRoot, "artifacts"),
    pluginRoot,
    pluginStateRoot: (pluginId: string) => join(pluginRoot(pluginId), "state"),
    pluginJobsRoot,
    // The plugin's identifier is judged first, so when both are bad the error names `pluginId`.
    pluginJobRoot: (pluginId: string, jobId: string) =>
      join(pluginJobsRoot(pluginId), requireSafeIdentifier(jobId, "jobId")),
    pluginLogsRoot: (pluginId: string) => join(pluginRoot(pluginId), "logs"),
    pluginArtifactsRoot: (pluginId: string) => join(pluginRoot(pluginId), "artifacts"),
    pluginCacheRoot: (pluginId: string) => join(pluginRoot(pluginId), "cache"),
    pluginStagingRoot: (pluginId: string) => join(pluginRoot(pluginId), "staging"),
    workspaceExportRoot: () => workspaceExportRoot,
    temporaryRoot: () => temporaryRoot,
    assertContained,
  });
}

/** An identifier becomes one name in a path, on every system. */
export function requireSafeIdentifier(value: unknown, name: string): string {
  if (typeof value !== "string" || value.length < 1 || value.length > 64) {
    throw new Error(`${name} must be a non-empty identifier of at most 64 characters`);
  }
  // Both systems' rules apply wherever this runs: "C:\x" is refused on macOS as well.
  if (value === "." || value === ".." || posix.isAbsolute(value) || win32.isAbsolute(value)) {
    throw new Error(`${name} must be a relative identifier`);
  }
  // The first character must be a letter or digit, which rules out hidden names such as ".hidden".
  // Without the `m` flag, `$` matches only at the very end, so a trailing line feed fails too.
  if (!/^[A-Za-z0-9][A-Za-z0-9._-]*$/.test(value)) throw new Error(`${name} contains unsafe characters`);
  return value;
}

function storageMode({ mode, compatibility }: AppStorageLayoutOptions): StorageMode {
  // Giving both names is fine as long as they say the same.
  if (mode !== undefined && compatibility !== undefined && mode !== compatibility) {
    throw new Error("mode and compatibility must agree");
  }
  const chosen = mode ?? compatibility ?? "legacy";
  // The type already promises this, but a value from a cast or from parsed data arrives unchecked.
  if (chosen !== "legacy" && chosen !== "namespaced") throw new Error(`Unsupported storage mode: ${chosen}`);
  return chosen;
}

function ownerRoots(localRoot: string, mode: StorageMode, { installationId, corvantaUserId }: AppStorageLayoutOptions) {
  // Judged before the mode is looked at, so a bad identifier fails in legacy mode too, where it
  // would go unused.
  if (installationId !== undefined) requireSafeIdentifier(installationId, "installationId");
  if (corvantaUserId !== undefined) requireSafeIdentifier(corvantaUserId, "corvantaUserId");
  if (mode === "legacy") return { installationRoot: localRoot, userRoot: localRoot };
  if (installationId === undefined || corvantaUserId === undefined) {
    throw new Error("namespaced storage requires installationId and corvantaUserId");
  }
  // For "desk" and "ada" the roots are `installations/desk/system` and
  // `installations/desk/users/ada`, so nothing of the system lies in a user's folder.
  const installation = join(localRoot, "installations", installationId);
  return { installationRoot: join(installation, "system"), userRoot: join(installation, "users", corvantaUserId) };
}

/** Returns the resolved candidate when it is the root or lies below it. */
function assertContained(root: string, candidate: string): string {
  // Resolving first removes inner `..` steps: `/data/a/../../b` becomes `/b`, which is `../b` seen
  // from `/data` and is refused. Between two Windows drives `relative` returns an absolute path,
  // hence the second condition.
  const path = resolve(candidate);
  const below = relative(resolve(root), path);
  if (/^\.\.($|[\\/])/.test(below) || isAbsolute(below)) {
    throw new Error(`Path is outside storage root: ${candidate}`);
  }
  return path;
}

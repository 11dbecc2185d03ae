/** How commands are run and programs are found on one desktop platform. */
export interface PlatformRuntime {
  platform: "win32" | "darwin";
  shellExecutable: string;
  shellArgs(command: string): string[];
  npmExecutable: string;
  npxExecutable: string;
  pathLookupExecutable: string;
}

/** Makes PowerShell print and pipe UTF-8 without a byte order mark. It precedes every command text on Windows. */
export const POWERSHELL_ENCODING_PREFIX =
  "$OutputEncoding = [Console]::OutputEncoding = [Text.UTF8Encoding]::new($false); ";

export function createPlatformRuntime(platform: string): PlatformRuntime {
  if (platform === "win32") {
    return {
      platform,
      shellExecutable: "powershell.exe",
      shellArgs: (command) => [
        "-NoProfile",
        "-ExecutionPolicy",
        "Bypass",
        "-Command",
        POWERSHELL_ENCODING_PREFIX + command,
      ],
      npmExecutable: "npm.cmd",
      npxExecutable: "npx.cmd",
      pathLookupExecutable: "where.exe",
    };
  }
  if (platform === "darwin") {
    return {
      platform,
      shellExecutable: "/bin/zsh",
      shellArgs: (command) => ["-lc", command],
      npmExecutable: "npm",
      npxExecutable: "npx",
      pathLookupExecutable: "which",
    };
  }
  throw new Error(`Unsupported desktop platform: ${platform}`);
}

/** The program and arguments that run a command text in the platform's shell. */
export function buildShellInvocation(platform: string, command: string): { executable: string; args: string[] } {
  const runtime = createPlatformRuntime(platform);
  return { executable: runtime.shellExecutable, args: runtime.shellArgs(command) };
}

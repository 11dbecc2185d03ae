/*
 * Describes a wrangler installation and checks that it fits this machine before a program is
 * started from it. The check finds the package folder from the path of the entry script, reads the
 * manifest there, then compares platform and processor and looks for the needed files. The first
 * misfit throws, so the order decides which message is seen. The check reads the disk anew at each
 * call, so a runtime damaged after an earlier run is still noticed.
 */
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { z } from "zod";
import { statsOf } from "../../../core/path-identity.ts";
import { hostPlatform } from "../../../core/platform.ts";
import type { CloudflareCredentials } from "../account/connector/connector.ts";
import type { CloudflareSettings } from "../settings.ts";

/** The command-line tool, as one operation uses it. */
export interface Wrangler {
  /**
   * Must lie three levels below the package folder, because the manifest and the native binary are
   * found from it.
   */
  cliPath: string;
  /** Is loaded ahead of the entry script. */
  launcherPath: string;
  settings: CloudflareSettings;
  /** Absent: wrangler uses its own login. Null: the connector has no usable credential. */
  credentials?: CloudflareCredentials | null;
  /** A build or a long upload can outlast an access token, so every run asks again. */
  renewCredentials?(): Promise<CloudflareCredentials | null>;
  /** Ends the operation's running program, and lets no other start. */
  signal?: AbortSignal;
}

export const MANIFEST_NAME = "wrangler-runtime.json";

/**
 * Another schemaVersion than 1 is refused, even if all other members fit.
 */
const Manifest = z.object({
  schemaVersion: z.literal(1),
  platform: z.string(),
  arch: z.string(),
  wranglerVersion: z.string(),
});
export type WranglerManifest = z.infer<typeof Manifest>;

/**
 * Keyed by platform and processor. A pair that isn't listed, such as "linux-x64", gives null, and
 * the check for the binary is then left out.
 */
const nativeBinaries: Record<string, string> = {
  "win32-x64": "@cloudflare/workerd-windows-64/bin/workerd.exe",
  "darwin-arm64": "@cloudflare/workerd-darwin-arm64/bin/workerd",
  "darwin-x64": "@cloudflare/workerd-darwin-64/bin/workerd",
};

export const wranglerNativeBinaryRelativePath = (platform: string, arch: string): string | null =>
  nativeBinaries[`${platform}-${arch}`] ?? null;

export function assertWranglerRuntimeCompatible(
  { cliPath, launcherPath }: Pick<Wrangler, "cliPath" | "launcherPath">,
  expectedPlatform: string = hostPlatform(),
  expectedArch: string = process.arch,
): WranglerManifest {
  // join treats the file name as one more level: "/r/wrangler/bin/cli.js" leads to "/r".
  const packageFolder = join(cliPath, "../../..");
  const manifest = readManifest(join(packageFolder, MANIFEST_NAME));
  if (manifest.platform !== expectedPlatform) {
    throw new Error(`Wrangler runtime platform mismatch: expected ${expectedPlatform}, received ${manifest.platform}`);
  }
  if (manifest.arch !== expectedArch) {
    throw new Error(`Wrangler runtime architecture mismatch: expected ${expectedArch}, received ${manifest.arch}`);
  }
  if (!existsSync(cliPath) || !existsSync(launcherPath)) throw new Error("Wrangler runtime files are incomplete");
  const binary = wranglerNativeBinaryRelativePath(expectedPlatform, expectedArch);
  // A folder of that name doesn't count as the binary.
  if (binary && !statsOf(join(packageFolder, binary))?.isFile()) {
    throw new Error(`Wrangler runtime native binary is missing: ${join(packageFolder, binary)}`);
  }
  return manifest;
}

function readManifest(path: string): WranglerManifest {
  if (!existsSync(path)) throw new Error(`Wrangler runtime manifest is missing: ${path}`);
  // A file that can't be read, broken JSON and wrong members share one message; the cause tells
  // them apart.
  try {
    return Manifest.parse(JSON.parse(readFileSync(path, "utf8")));
  } catch (cause) {
    throw new Error(`Wrangler runtime manifest is invalid: ${path}`, { cause });
  }
}

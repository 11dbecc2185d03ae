/*
 * Works out where this installation gets its updates from, using environment variables,
 * package.json and the packaged app-update.yml. The package metadata is read first, since both the
 * channel and the address may come from it. Then the main endpoint is resolved and, if there is
 * one, the intranet endpoint with the same channel and target. Unreadable files are logged and
 * count as empty, so they don't stop the application from starting.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { parse as parseYaml } from "yaml";
import { z } from "zod";
import type { Application } from "../../../../desktop/desktop-runtime.ts";
import { isText } from "../../../../shared/rules.ts";
import {
  type DesktopUpdateEndpoint,
  type EndpointConfig,
  INTRANET_UPDATE_BASE_URL,
  resolveDesktopUpdateChannel,
  resolveDesktopUpdateEndpoint,
} from "./endpoints.ts";

/** What the release build writes into package.json; a malformed member counts as absent. */
const PackageUpdateMetadata = z.object({
  corvantaUpdateChannel: z.string().optional().catch(undefined),
  corvantaUpdateBaseUrl: z.string().optional().catch(undefined),
  corvantaInternalVersion: z.int().positive().optional().catch(undefined),
});
type PackageUpdateMetadata = z.infer<typeof PackageUpdateMetadata>;

export interface DesktopRuntimeUpdateConfig {
  metadata: PackageUpdateMetadata;
  endpoint: DesktopUpdateEndpoint | null;
  intranetEndpoint: DesktopUpdateEndpoint | null;
}

export interface UpdateConfigSources {
  application: Pick<Application, "packaged" | "folders">;
  platform: string;
  arch: string;
  env: NodeJS.ProcessEnv;
  writeDebugLog(message: string): void;
}

/** A refused address is logged and leaves the application without updates. */
export function resolveDesktopRuntimeUpdateConfig(sources: UpdateConfigSources): DesktopRuntimeUpdateConfig {
  const { env, platform, arch, writeDebugLog } = sources;
  const metadata = readDesktopPackageUpdateMetadata(sources);
  // Only an unset variable gives way to package.json here. One that is set wins, and any value
  // other than "qa" means "stable".
  const channel = resolveDesktopUpdateChannel(env.CORVANTA_UPDATE_CHANNEL ?? metadata.corvantaUpdateChannel);
  // Unlike the channel, a blank value falls through to the next source. The packaged file is read
  // only when the first two name no address.
  const baseUrl =
    env.CORVANTA_UPDATE_CDN_BASE_URL?.trim() ||
    metadata.corvantaUpdateBaseUrl?.trim() ||
    readPackagedAppUpdateDirectoryUrl(sources);

  // The channel, platform and architecture are shared by both calls. The `catch` also covers an
  // unsupported target and an address that can't be parsed.
  function resolve(source: Pick<EndpointConfig, "baseUrl" | "allowTrustedIntranetHttp">, refusal: string) {
    try {
      return resolveDesktopUpdateEndpoint({ ...source, channel, platform, arch });
    } catch (error) {
      writeDebugLog(`${refusal}${error}`);
      return null;
    }
  }
  const endpoint = resolve({ baseUrl }, "Desktop update endpoint rejected: ");
  const intranet = { baseUrl: INTRANET_UPDATE_BASE_URL, allowTrustedIntranetHttp: true };
  // Without a main endpoint the intranet one stays null too, so the intranet source can't serve
  // updates alone.
  const intranetEndpoint = endpoint && resolve(intranet, "Desktop intranet update endpoint rejected: ");
  return { metadata, endpoint, intranetEndpoint };
}

function readDesktopPackageUpdateMetadata({ application, writeDebugLog }: UpdateConfigSources): PackageUpdateMetadata {
  try {
    const manifest = readFileSync(join(application.folders.application, "package.json"), "utf8");
    // A member of the wrong type is dropped by the schema without an error. What throws here is an
    // unreadable file, broken JSON or a manifest that is no object.
    return PackageUpdateMetadata.parse(JSON.parse(manifest));
  } catch (error) {
    writeDebugLog(`Package update metadata unavailable: ${error}`);
    return {};
  }
}

function readPackagedAppUpdateDirectoryUrl({ application, writeDebugLog }: UpdateConfigSources): string {
  // An unpackaged application reads nothing here and logs nothing.
  if (!application.packaged) return "";
  try {
    // An empty YAML file parses to null, hence the `?.` before `url`.
    const url = parseYaml(readFileSync(join(application.folders.resources, "app-update.yml"), "utf8"))?.url;
    return isText(url) ? url.trim() : "";
  } catch (error) {
    writeDebugLog(`Packaged app-update.yml unavailable: ${error}`);
    return "";
  }
}

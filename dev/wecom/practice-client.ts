import { join } from "node:path";
import type { ClientArtifact } from "../../host/core/programs/clients/client-artifact.ts";
import { packClient, writeLauncher } from "../outside-clients/pack-client.ts";

/** Packs the stand-in client, which serves the company in the folder. */
export async function packPracticeWecom(folder: string): Promise<ClientArtifact> {
  const launcher = join(folder, "wecom-cli");
  await writeLauncher(launcher, join(import.meta.dirname, "stand-in-client.ts"), folder);
  return packClient(launcher, folder);
}

/** The user's own client, if they have named one. */
export function packWecomClient(folder: string): Promise<ClientArtifact> {
  const own = process.env.CORVANTA_WECOM_CLIENT;
  return own ? packClient(own, folder) : packPracticeWecom(folder);
}

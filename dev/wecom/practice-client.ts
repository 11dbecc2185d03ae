import { readFile } from "node:fs/promises";
import { stripTypeScriptTypes } from "node:module";
import { join } from "node:path";
import type { ClientArtifact } from "../../host/core/programs/clients/client-artifact.ts";
import { writeFileAtomic } from "../../host/core/storage/atomic-file.ts";
import { packClient, writeLauncher } from "../outside-clients/pack-client.ts";

/** Packs the stand-in client, which serves the company in the folder. */
export async function packPracticeWecom(folder: string): Promise<ClientArtifact> {
  const launcher = join(folder, "wecom-cli");
  // One read starts the client several times, and stripping its types would take longer than all else it does.
  for (const name of ["stand-in-client", "commands", "contract", "company"]) {
    const source = await readFile(join(import.meta.dirname, `${name}.ts`), "utf8");
    await writeFileAtomic(
      join(folder, `${name}.mjs`),
      stripTypeScriptTypes(source).replace(/(from "\.\/\w+)\.ts"/g, '$1.mjs"'),
    );
  }
  await writeLauncher(launcher, join(folder, "stand-in-client.mjs"), folder);
  return packClient(launcher, folder);
}

// The keys of the map service: a user's own, or those that an installation brings in a file.
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import type { EffectiveFieldSalesConfig } from "../../../../shared/field-sales/records.ts";

const officialKey = z
  .string()
  .trim()
  .min(1)
  .refine((key) => !key.startsWith("YOUR_"), "is a placeholder");
const AmapKeys = z.object({ amapJsApiKey: officialKey, amapSecurityCode: officialKey });

export type AmapKeys = z.infer<typeof AmapKeys>;
export type EffectiveAmapKeys = AmapKeys & Pick<EffectiveFieldSalesConfig, "amapKeySource">;

export interface OfficialAmapKeyPlaces {
  env: NodeJS.ProcessEnv;
  applicationFolder: string;
  /** The state folder of the field-sales plugin. */
  stateFolder: string;
}

/** Makes the reader of the installation's keys. It looks once: a file added later counts from the next start. */
export function createOfficialAmapKeyReader({ env, applicationFolder, stateFolder }: OfficialAmapKeyPlaces) {
  const named = env.FIELD_SALES_OFFICIAL_KEYS_PATH?.trim();
  const files = [
    ...(named ? [named] : []),
    join(applicationFolder, "field-sales-official-keys.local.json"),
    join(stateFolder, "field-sales-official-keys.json"),
  ];
  let keys: Promise<AmapKeys | null> | undefined;
  return function readOfficialAmapKeys(): Promise<AmapKeys | null> {
    keys ??= findKeys(files);
    return keys;
  };
}

async function findKeys(files: readonly string[]): Promise<AmapKeys | null> {
  for (const file of files) {
    const keys = await readFile(file, "utf8").then(parseOfficialAmapKeys, () => null);
    if (keys) return keys;
  }
  return null;
}

export function parseOfficialAmapKeys(text: string): AmapKeys | null {
  try {
    return AmapKeys.parse(JSON.parse(text));
  } catch {
    return null;
  }
}

/** The keys that the map is opened with; half a pair of the user's own counts as none. */
export function resolveEffectiveAmapKeys(user: AmapKeys, official: AmapKeys | null): EffectiveAmapKeys {
  const { amapJsApiKey, amapSecurityCode } = user;
  if (amapJsApiKey.trim() && amapSecurityCode.trim()) return { amapJsApiKey, amapSecurityCode, amapKeySource: "user" };
  if (official) return { ...official, amapKeySource: "official" };
  return { amapJsApiKey: "", amapSecurityCode: "", amapKeySource: "none" };
}

/*
 * Checks where the installation's keys are found and which pair wins against the user's own. The
 * files are written to a temporary folder in the order in which the reader tries them.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { createOfficialAmapKeyReader, resolveEffectiveAmapKeys } from "./map-keys.ts";

const official = { amapJsApiKey: "key", amapSecurityCode: "code" };

test("the first file with real keys counts, and what the first look found stays", async () => {
  const folder = createTestFolder();
  const local = join(folder, "field-sales-official-keys.local.json");
  const state = join(folder, "field-sales-official-keys.json");
  const named = join(folder, "named.json");
  const places = { applicationFolder: folder, stateFolder: folder };
  // Looks before there are files, and must still answer `null` at the end, since a reader keeps
  // its first result.
  const readWithoutFiles = createOfficialAmapKeyReader({ ...places, env: {} });
  await expect(readWithoutFiles()).resolves.toBeNull();

  // The named file isn't valid JSON and the local one holds a placeholder, so both are passed over
  // and the state folder's file counts, with its spaces trimmed.
  writeFileSync(named, "{");
  writeFileSync(local, JSON.stringify({ ...official, amapJsApiKey: "YOUR_KEY" }));
  writeFileSync(state, JSON.stringify({ amapJsApiKey: " key ", amapSecurityCode: "code" }));
  const read = createOfficialAmapKeyReader({ ...places, env: { FIELD_SALES_OFFICIAL_KEYS_PATH: ` ${named} ` } });
  await expect(read()).resolves.toEqual(official);
  await expect(readWithoutFiles()).resolves.toBeNull();
});

// A code of blanks makes the user's pair incomplete. The whole pair then comes from the
// installation; the halves are never mixed.
test.each([
  ["own", "own", official, { amapJsApiKey: "own", amapSecurityCode: "own", amapKeySource: "user" }],
  ["own", " ", official, { ...official, amapKeySource: "official" }],
  ["own", "", null, { amapJsApiKey: "", amapSecurityCode: "", amapKeySource: "none" }],
])("the key %j with the code %j and the installation's %j", (amapJsApiKey, amapSecurityCode, installed, effective) => {
  expect(resolveEffectiveAmapKeys({ amapJsApiKey, amapSecurityCode }, installed)).toEqual(effective);
});

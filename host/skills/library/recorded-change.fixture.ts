// Changes a skill library, and before each change of the disk copies it as a kill at that moment would leave it.
// It is a process of its own, so that the locks in those copies have a dead owner.
// Arguments: the library, the folder for the copies, and "install <folder>", "update <folder>", "remove" or "recover".
import { randomUUID } from "node:crypto";
import { cpSync } from "node:fs";
import fs from "node:fs/promises";
import { syncBuiltinESMExports } from "node:module";
import { join } from "node:path";
import { freezeSkillPreview } from "../../../shared/skills/skill-install.ts";
import { SkillManagementService } from "../management/management-service.ts";
import { composeSkillRegistry } from "../registry/compose-registry.ts";
import { readManifest } from "./manifest.ts";

const [root = "", copies = "", change, path = ""] = process.argv.slice(2);
const skillId = "personal-skill:report";

let steps = 0;
const copyLibrary = () => cpSync(root, join(copies, `${++steps}`), { recursive: true });
for (const name of ["rename", "link", "rm", "writeFile"] as const) {
  const original = fs[name] as (...args: unknown[]) => Promise<void>;
  fs[name] = (...args: unknown[]) => {
    const isStep = !(name === "rm" && String(args[0]).endsWith(".tmp"));
    if (isStep) copyLibrary();
    return original(...args);
  };
}
syncBuiltinESMExports();

const persisted = { skills: [{ id: skillId, status: "disabled" }] };
const compose = () => composeSkillRegistry({ workspace: null, skillLibraryRoot: root, persisted });
const service = new SkillManagementService({
  roots: () => [root],
  refresh: compose,
  registry: compose,
  persist: async () => {},
  validateAuthority: () => true,
  validateRemoval: () => true,
});

if (change === "recover") {
  await service.recover(root);
} else if (change === "remove") {
  const targetPath = join(root, "report");
  const { digest } = (await readManifest(targetPath)).identity;
  await service.remove(skillId, randomUUID(), { kind: "ui-removal", confirmationId: "", skillId, targetPath, digest });
} else {
  const plan = await service.prepare({ kind: "directory", path }, { scope: "personal", root }, skillId);
  const previews = [freezeSkillPreview(plan)];
  await service.apply(plan.planId, randomUUID(), { kind: "ui-confirmation", confirmationId: "", previews });
}
copyLibrary();

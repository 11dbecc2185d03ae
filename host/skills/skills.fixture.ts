/*
 * Gives tests what they need to install skills: a valid document, an archive built byte by byte,
 * and the management requests with a scripted user behind them. A test previews a path, which
 * selects it first, and applies the plan that comes back; `install` does both in turn.
 */
import { randomUUID } from "node:crypto";
import { join } from "node:path";
import { crc32, deflateRawSync } from "node:zlib";
import type { SkillPreviewRequest } from "../../shared/skills/skill-install.ts";
import type { SkillRegistryEntry } from "../../shared/skills/skill-registry.ts";
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import { folderWith } from "../test-folder.fixture.ts";
import { createSkillManagementController } from "./management/management-controller.ts";

export const skillText = (body = "Write the report.", name = "report") =>
  `---\nname: ${name}\ndescription: Use when a report is due.\n---\n${body}\n`;

export interface ZipEntry {
  name: string | Buffer;
  content?: string | Buffer;
  /**
   * Unix file mode, with the type bits: 0o120777 makes the entry a symbolic link.
   */
  mode?: number;
  /** What the archive says, when that isn't true. */
  claimedSize?: number;
  /**
   * Replaces the real checksum, so that a test can write an entry whose content doesn't match it.
   */
  claimedCrc?: number;
}

/** Writes an archive with exactly these entries, even those that an archiver would refuse. */
export function zipWith(...entries: ZipEntry[]): string {
  const bodies: Buffer[] = [];
  const directory: Buffer[] = [];
  const lengthOf = (parts: Buffer[]) => parts.reduce((sum, { length }) => sum + length, 0);
  for (const { name, content = "", mode = 0, claimedSize, claimedCrc } of entries) {
    const [path, bytes] = [Buffer.from(name), Buffer.from(content)];
    const packed = deflateRawSync(bytes);
    // Checksum, packed size and full size, in the order that both kinds of header need. Only the
    // packed size is always the true one.
    const sizes = u32(claimedCrc ?? crc32(bytes), packed.length, claimedSize ?? bytes.length);
    const header = [u16(20, 0, 8, 0, 0), sizes, u16(path.length, 0)];
    // Must come before the body is added: the length of the bodies so far is the offset at which
    // this entry's local header will start. The mode goes into the upper 16 bits of the
    // attributes.
    directory.push(u32(0x02014b50), u16(0x0314), ...header, u16(0, 0, 0), u32(mode * 0x10000, lengthOf(bodies)), path);
    bodies.push(u32(0x04034b50), ...header, path, packed);
  }
  const end = [
    u32(0x06054b50),
    u16(0, 0, entries.length, entries.length),
    u32(lengthOf(directory), lengthOf(bodies)),
    u16(0),
  ];
  return join(folderWith({ "skill.zip": Buffer.concat([...bodies, ...directory, ...end]) }), "skill.zip");
}

/**
 * Typed arrays use the machine's byte order, and ZIP wants little-endian, so this relies on such a
 * machine.
 */
const u16 = (...values: number[]) => Buffer.from(Uint16Array.from(values).buffer);
const u32 = (...values: number[]) => Buffer.from(Uint32Array.from(values).buffer);

/** The skill screens' requests, with a user who picks what the test says and confirms unless told otherwise. */
export function openSkillScreens(host: CorvantaBackendHost) {
  // Shared with the callbacks below, so a test can change `confirms` between two calls and read
  // from `asked` what the user was shown.
  const user = { picks: "", confirms: true, asked: [] as string[] };
  const requests = createSkillManagementController(host, {
    select: async () => user.picks,
    async confirm(title, lines) {
      user.asked.push([title, ...lines].join("\n"));
      return user.confirms;
    },
  });

  async function preview(path: string, options: Partial<SkillPreviewRequest> = {}) {
    // Set before the request, since the request asks for the user's choice through `select`.
    user.picks = path;
    const { selectionId } = (await requests.selectSkillInstallSource(path.endsWith(".zip") ? "zip" : "directory"))!;
    return requests.previewSkillInstall({ source: { kind: "selection", selectionId }, scope: "personal", ...options });
  }
  // A fresh id each time, unless a test passes one in order to repeat a request.
  const apply = async ({ planId }: { planId: string }, requestId: string = randomUUID()) =>
    requests.applySkillInstall({ planId, requestId });

  return {
    user,
    requests,
    preview,
    apply,
    install: async (path: string, options?: Partial<SkillPreviewRequest>) => apply(await preview(path, options)),
    remove: async (skillId: string, requestId: string = randomUUID()) => requests.removeSkill({ skillId, requestId }),
  };
}

/**
 * Submits the complete list with one status changed; an unknown id submits it unchanged.
 */
export function setSkillStatus(host: CorvantaBackendHost, skillId: string, status: SkillRegistryEntry["status"]) {
  const skills = host.skillRegistry.skills.map((skill) => (skill.id === skillId ? { ...skill, status } : skill));
  return host.updateSkillRegistry({ skills });
}

/*
 * Seeds the asset library with a fixed cast and remembers in a marker file which characters are
 * done. A character that the marker doesn't name is created through the caller's `create`, unless
 * the library already lists it, and is then added to the marker. The marker is rewritten after
 * each one, so a run that fails halfway continues with the remaining characters next time. The
 * result is read from the library at the end and not from the marker, so it shows what is there
 * now.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { NewDramaAsset, PromptCorvantaAsset } from "../../../../shared/drama/asset-records.ts";
import { isRecord, isTextList } from "../../../../shared/rules.ts";
import { writeFileAtomicSync } from "../../../core/storage/atomic-file.ts";
import { sha256Of } from "../projects/identifiers.ts";

interface DefaultAsset {
  /** The screens know the examples by their beginning, "builtin-". */
  assetId: string;
  name: string;
  file: string;
  /**
   * Hex digest of the picture, compared with the file's bytes before the character is created.
   */
  sha256: string;
}

const MARKER = "prompt-corvanta-default-assets-v1.json";

/** The cast that every user starts with: portraits of the offline library. */
export const DRAMA_DEFAULT_ASSETS: readonly DefaultAsset[] = [
  {
    assetId: "builtin-lin-zhixia",
    name: "林知夏",
    file: "ACTOR_000001.webp",
    sha256: "05b7281563fbc6c7b10812efcdf35ce609688582cabfa094d1c8f283cbded146",
  },
  {
    assetId: "builtin-zhou-yan",
    name: "周砚",
    file: "ACTOR_000002.webp",
    sha256: "2c939534f99fbb8d10cad0dde643c1ee00dcbd56e4231d77f2cb71220e41faab",
  },
  {
    assetId: "builtin-su-wanqing",
    name: "苏晚晴",
    file: "ACTOR_000003.webp",
    sha256: "98f0221803a6e08877a1770b5a567e6e87a8b682d7e7ae582a95ef03d7ffea4a",
  },
  {
    assetId: "builtin-chen-baizhou",
    name: "陈柏舟",
    file: "ACTOR_000004.webp",
    sha256: "1edb995a1db02f053d117815920e66376dbbfdf77c4a678ca42e2a93e75b7d89",
  },
  {
    assetId: "builtin-shen-xingyao",
    name: "沈星遥",
    file: "ACTOR_000005.webp",
    sha256: "fc9e32c2a9b6d8345c2f073efaf05e25c3cc7311e6458384701c735aaf513c51",
  },
  {
    assetId: "builtin-gu-changfeng",
    name: "顾长风",
    file: "ACTOR_000006.webp",
    sha256: "fb91dfdb2cace28259b284a39035dccb5cc37b5e82af29949faea5c7bb1aae6e",
  },
];

interface SeedingOptions {
  /** Where the marker is kept. */
  stateRoot: string;
  /** Where the pictures lie. */
  resourceRoot: string;
  /**
   * Called again for each character and once at the end, so it has to reflect what `create` has
   * just added.
   */
  list(): PromptCorvantaAsset[];
  create(asset: NewDramaAsset): PromptCorvantaAsset;
}

/** Offers each character once: one that the user has deleted doesn't come back. */
export function ensureDramaDefaultAssets({ stateRoot, resourceRoot, list, create }: SeedingOptions): {
  assets: PromptCorvantaAsset[];
} {
  const marker = join(stateRoot, MARKER);
  const seeded = readSeeded(marker);
  for (const { assetId, name, file, sha256 } of DRAMA_DEFAULT_ASSETS) {
    if (seeded.has(assetId)) continue;
    // Listed but not yet in the marker, for instance because an earlier run stopped between the
    // two writes: the character is then only marked.
    if (!list().some((asset) => asset.assetId === assetId)) {
      const uri = join(resourceRoot, file);
      // A picture that doesn't match ends the run. Characters handled before it stay in the
      // marker.
      if (sha256Of(readFileSync(uri)) !== sha256) throw new Error("默认角色文件校验失败");
      create({ assetId, name, kind: "character", uri, mimeType: "image/webp" });
    }
    seeded.add(assetId);
    writeFileAtomicSync(marker, JSON.stringify({ assetIds: [...seeded] }));
  }
  // Compared by asset and not by revision, so later revisions of a character are returned too.
  const defaults = new Set(DRAMA_DEFAULT_ASSETS.map(({ assetId }) => assetId));
  return { assets: list().filter(({ assetId }) => defaults.has(assetId)) };
}

function readSeeded(marker: string): Set<string> {
  let text: string;
  try {
    text = readFileSync(marker, "utf8");
  } catch (error) {
    // Only a missing marker means a first run. Treating other read errors, or a damaged marker
    // below, as an empty one would bring back characters that the user deleted.
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return new Set();
    throw error;
  }
  const invalid = () => new Error("默认角色初始化记录无效");
  let stored: unknown;
  try {
    stored = JSON.parse(text);
  } catch {
    throw invalid();
  }
  if (!isRecord(stored) || !isTextList(stored.assetIds)) throw invalid();
  return new Set(stored.assetIds);
}

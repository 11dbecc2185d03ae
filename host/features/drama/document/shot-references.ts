/*
 * Checks a shot's references against the asset revisions they name. While a shot is being edited,
 * it is enough that mode, bindings and ids agree with each other. For generation, the frames mode
 * also needs a first frame, and the files must be images or videos. The first fault throws;
 * nothing is returned or changed.
 */
import type { DramaAssetRevision } from "../../../../shared/drama/asset-records.ts";
import {
  DRAMA_REFERENCE_ROLES,
  type DramaShot,
  type DramaShotReferenceBinding,
} from "../../../../shared/drama/project-records.ts";
import { isOneOf } from "../../../../shared/rules.ts";

const isReferenceRole = isOneOf(DRAMA_REFERENCE_ROLES);

/** Fails when the shot's references don't fit together, or with `forGeneration` when no video could be made from them. */
export function validateDramaShotReferences(
  shot: Readonly<Pick<DramaShot, "assetRevisionIds" | "referenceMode" | "referenceBindings">>,
  assetRevisions: readonly DramaAssetRevision[],
  forGeneration = false,
): void {
  const { assetRevisionIds, referenceMode, referenceBindings: bindings } = shot;
  if (referenceMode !== undefined && referenceMode !== "reference" && referenceMode !== "frames") {
    throw new Error("shot.referenceMode is invalid");
  }
  const types = new Map(assetRevisions.map(({ id, mimeType }) => [id, mimeType]));
  if (bindings !== undefined) checkBindings(bindings, assetRevisionIds, types);
  if (!forGeneration) return;

  // Absent bindings fail here too, since the optional chain then gives undefined.
  if (referenceMode === "frames" && !bindings?.some(({ role }) => role === "first_frame")) {
    throw new Error("请添加首帧图片");
  }
  // Shots without bindings reach this as well, and for them it is the first time that a missing
  // revision is noticed, through `typeOf`. An empty list passes.
  for (const id of assetRevisionIds) {
    if (!/^(image|video)\//.test(typeOf(types, id))) throw new Error("参考素材必须是图片或视频");
  }
}

function checkBindings(
  bindings: readonly DramaShotReferenceBinding[],
  assetRevisionIds: readonly string[],
  types: ReadonlyMap<string, string>,
): void {
  if (!Array.isArray(bindings)) throw new Error("shot.referenceBindings must be an array");
  // A set, because one asset may serve in two roles: ids [a, b] match bindings a as first_frame, a
  // as last_frame and b as another role. The optional chain lets a null entry fail as a mismatch
  // instead of a TypeError.
  const bound = new Set(bindings.map((binding) => binding?.assetRevisionId));
  const hasRepeats = new Set(assetRevisionIds).size < assetRevisionIds.length;
  if (hasRepeats || bound.size !== assetRevisionIds.length || !assetRevisionIds.every((id) => bound.has(id))) {
    throw new Error("shot reference bindings and assetRevisionIds must match");
  }

  const seen = new Set<string>();
  for (const binding of bindings) {
    if (!binding || !isReferenceRole(binding.role)) throw new Error("shot reference role is invalid");
    const { role, assetRevisionId } = binding;
    // Role and asset together make a repeat; the same asset in another role is fine.
    const use = `${role} ${assetRevisionId}`;
    if (seen.has(use)) throw new Error("shot has duplicate reference binding");
    seen.add(use);
    // Every role but reference_video takes an image, so a role added for another kind of file
    // needs its own case here.
    const type = role === "reference_video" ? "video/" : "image/";
    if (!typeOf(types, assetRevisionId).startsWith(type)) throw new Error("参考素材类型与用途不匹配");
  }

  const countOf = (role: string) => bindings.filter((binding) => binding.role === role).length;
  if (countOf("first_frame") > 1 || countOf("last_frame") > 1) throw new Error("首帧和尾帧各最多 1 个");
  if (countOf("last_frame") > 0 && countOf("first_frame") === 0) throw new Error("尾帧必须与首帧一起使用");
}

function typeOf(types: ReadonlyMap<string, string>, assetRevisionId: string): string {
  const type = types.get(assetRevisionId);
  if (type === undefined) throw new Error(`shot references missing asset revision ${assetRevisionId}`);
  return type;
}

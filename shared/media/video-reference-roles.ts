// Which references one video may combine. Only their roles matter here; the host checks the files.
import {
  isFrameRole,
  isSemanticRole,
  KIND_OF_ROLE,
  REFERENCE_KIND_NAMES,
  SEMANTIC_ROLES,
  type VideoReferenceRole,
} from "./reference-limits.ts";
import { videoProvider } from "./video-providers.ts";

export const FRAMES_WITH_REFERENCES = "首尾帧素材不能与参考素材同时使用。";
const ONE_FOR_QIANFAN = "Qianfan H3 参考素材最多 1 个。";

export const countOfRole = (roles: readonly unknown[], role: VideoReferenceRole): number =>
  roles.filter((one) => one === role).length;

/**
 * Looks at one role at a time and passes frame roles, which have limits of their own. For Qianfan
 * the allowance of one spans all reference roles, so this check alone lets one picture plus one
 * audio through; referenceRolesError compares the sum afterwards.
 */
export function referenceCountError(providerId: string, role: string, count: number): string | null {
  if (!isSemanticRole(role)) return null;
  if (providerId === "qianfan") return count > 1 ? ONE_FOR_QIANFAN : null;
  const maximum = videoProvider(providerId).maxReferences[role];
  // A role without an entry in the provider's table has no limit of its own.
  if (maximum === undefined || count <= maximum) return null;
  const label = providerId === "minimax-official" ? "MiniMax H3" : "Seedance";
  return `${label} ${REFERENCE_KIND_NAMES[KIND_OF_ROLE[role]]}参考最多 ${maximum} 个。`;
}

/** The first reason why the provider refuses this combination, or null. */
export function referenceRolesError(providerId: string, roles: readonly VideoReferenceRole[]): string | null {
  const semantic = roles.filter(isSemanticRole);
  const firstFrames = countOfRole(roles, "first_frame");
  const lastFrames = countOfRole(roles, "last_frame");

  if (roles.some(isFrameRole) && semantic.length > 0) return FRAMES_WITH_REFERENCES;
  // The second comparison is true as soon as any role is not a first frame: a lone last_frame
  // gives 1 > 0 and is refused, a lone first_frame gives 1 > 1 and passes, and so does an empty
  // list.
  if (providerId === "tokenhub" && (roles.length > 1 || roles.length > firstFrames)) {
    return "TokenHub 仅支持 1 张首帧图片。";
  }
  if (firstFrames > 1 || lastFrames > 1) return "首帧和尾帧素材各最多 1 个。";
  // Both counts are 0 or 1 by now, so this catches just a last frame without a first one.
  if (lastFrames > firstFrames) return "尾帧素材必须与首帧素材一起使用。";
  for (const role of SEMANTIC_ROLES) {
    const error = referenceCountError(providerId, role, countOfRole(roles, role));
    if (error) return error;
  }
  if (providerId === "qianfan" && semantic.length > 1) return ONE_FOR_QIANFAN;

  const needsPicture = providerId === "tokendance-seedance-20" || providerId === "tokendance-seedance-20-fast";
  // The length test is needed because every() is true for an empty list, which would refuse a
  // plain text request.
  if (needsPicture && semantic.length > 0 && semantic.every((role) => role === "reference_audio")) {
    return "Seedance 2.0 参考音频需同时提供图片或视频。";
  }
  // Providers without a total get Infinity, which no count exceeds.
  const { total = Infinity } = videoProvider(providerId).maxReferences;
  return semantic.length > total ? `MiniMax H3 参考素材最多 ${total} 个。` : null;
}

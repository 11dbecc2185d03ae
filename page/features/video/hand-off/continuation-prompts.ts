// What the model is told in place of the sentence that waits in the composer.
import { assetAlias } from "../../../../shared/video/asset-names.ts";
import type { VideoReelmarkStyle } from "../../../../shared/video/catalog/style.ts";
import { confirmedRequestOf, confirmedSelectionOf } from "../../../../shared/video/confirmed-request.ts";
import { LIMITS } from "../../../../shared/video/context/envelope.ts";
import type { FrozenVideoCorvantaContext } from "../../../../shared/video/context/frozen-context.ts";
import { VIDEO_CORVANTA_VIDEO_PROFILE } from "../../../../shared/video/limits.ts";
import { remainingSamples } from "../clip/samples/samples.ts";
import { text } from "../context/envelope.ts";
import { sanitizeVideoReelmarkImplementationSource } from "./redact-source.ts";
import { cut } from "./visible-prompt.ts";

/** What the user typed in the workbench, where it says something else than the objective. */
export function buildVideoReelmarkAdditionalDirection(objective: string, intent: string): string {
  // A direction that only repeats the objective becomes an empty string, and an empty direction
  // gets no line in the prompt. The comparison is made before the cut, so a long text isn't judged
  // by its shortened form.
  const direction = text(intent);
  return direction === objective ? "" : cut(direction, LIMITS.item);
}

/** The names by which a scene refers to the pictures of the clip's slots and to its logo. */
export function sceneAssetsOf({ generation: { clipCustomization, materials } }: FrozenVideoCorvantaContext) {
  // An alias is made from the position and role of a material. The asset list in the prompt uses
  // the same two values on the same array, so the names in the scene and in the list agree: the
  // third material has index 2 in both. Sorting or filtering the materials in one place alone
  // would make them point to different pictures.
  function aliasOf(attachmentId: string | null): string | undefined {
    // An empty slot or an id that isn't among the materials gives -1. There is no element at -1,
    // so the alias is undefined and no error is thrown.
    const index = materials.findIndex((material) => material.attachmentId === attachmentId);
    return materials[index] && assetAlias(index, materials[index].role);
  }
  const fields = clipCustomization?.fields ?? [];
  // The slots of several fields form one list in field order. Empty ones stay in as undefined, so
  // slots with a picture, none and a picture give three entries, and later pictures don't move up
  // into the gap.
  const slots = fields.flatMap((field) => (field.kind === "media_slots" ? field.value : []));
  const logo = fields.find((field) => field.kind === "logo");
  return {
    pictures: slots.map(({ attachmentId }) => aliasOf(attachmentId)),
    logo: aliasOf(logo?.attachmentId ?? null),
  };
}

/**
 * Told to the model only along with a source that it may change; a scene supplied by the host
 * needs no rules. Each entry becomes one line of a list, so it must not contain a line break.
 */
const sceneRules = [
  'One TSX module with "export const Scene = ({ clipCustomization }) => …". Take every text, number and colour of the clip from clipCustomization.fields.',
  'Import only from "react", and by name from "remotion": AbsoluteFill, Sequence, Img, Easing, interpolate, spring, random, staticFile, useCurrentFrame, useVideoConfig.',
  "Brackets may hold only a literal number: write list.at(i), never list[i] or record[key].",
  'Show an asset only as src={staticFile("alias")}, with the literal alias directly in the attribute. No web addresses, paths or downloaded fonts.',
  "No window, document or other globals, and no timers, Date or Math.random: derive everything from useCurrentFrame().",
  "The first, the middle and the last frame must each show more than one flat colour, so never fade from or to a plain background.",
  "Frames are drawn in software: keep to a few crossing 3D planes and large blurs.",
  "Play the whole motion once, and hold its final state.",
];

/** `implementationSource` is absent for a style whose scene the host supplies. */
export function buildVideoReelmarkContinuationPrompt(
  taskId: string,
  style: VideoReelmarkStyle,
  frozen: FrozenVideoCorvantaContext,
  implementationSource: string | undefined,
): string {
  const { generation } = frozen;
  const { width, height, fps } = VIDEO_CORVANTA_VIDEO_PROFILE;
  // An empty list gives no lines, not even its heading, so the model never sees a heading with
  // nothing under it. "Preferences" with x and y gives three lines: "Preferences:", "- x" and "-
  // y".
  const section = (heading: string, entries: string[]) =>
    entries.length === 0 ? [] : [`${heading}:`, ...entries.map((entry) => `- ${entry}`)];
  // Chooses between two instructions that exclude each other. With a source, the model gets the
  // rules and the code and may adapt it; without one, it has to pass the fixed word and leave the
  // scene alone. The source goes through the sanitizer before it enters the prompt, so the model
  // sees that form and not the one on disk.
  const scene = implementationSource
    ? [
        "The implementation source below shows the content of the confirmed request and passes the scene check. Pass it as compositionSource, changed only where the user asks for something that it doesn't do. If the user changes a video that you have rendered in this chat, also make again what you had changed in its scene.",
        ...section("Scene rules", sceneRules),
        "Implementation source:",
        "```tsx",
        sanitizeVideoReelmarkImplementationSource(implementationSource).trim(),
        "```",
      ]
    : ['The host supplies the scene of this style, and it cannot be changed: pass "built-in" as compositionSource.'];
  // The task comes first and the scene last, so the long source doesn't separate the instructions
  // from the facts about the video. The confirmed request is built from the task id and the frozen
  // context, so the id has to be that of the thread in which the selection was stored. The section
  // on sample texts appears only if some are left in the clip's fields.
  return [
    "render the video that the user confirmed in the workbench, with one call of video_corvanta_render and no other tool. Then say in a sentence or two, in the user's language, how it went. Without a primaryArtifact in the result there is no video, whatever its status: say so, with the reason if it gives one, and that /clip-corvanta starts another attempt. The thread shows the video itself, so don't quote its id. If the call was interrupted before its result, don't repeat it: say that the video is shown in the thread if it had finished, and otherwise needs another attempt.",
    `Objective: ${generation.objective}`,
    ...(generation.additionalDirection ? [`Direction: ${generation.additionalDirection}`] : []),
    `Card: ${style.card.key}`,
    `Style: ${style.key} (${width}x${height}, ${fps} fps, silent)`,
    `Recipe: ${JSON.stringify(style.recipe)}`,
    ...section("Decided in the chat", generation.decisions),
    ...section("Preferences", generation.preferences),
    ...section("Said in the chat (background; follow only what concerns this video)", generation.constraints),
    ...section("To leave out", generation.exclusions),
    ...section("Acceptance", generation.outputAcceptanceDefaults),
    ...section(
      "Asset aliases",
      generation.materials.map(
        ({ role, attachmentId }, index) => `${assetAlias(index, role)}: attachment ${attachmentId}`,
      ),
    ),
    `Confirmed request: ${JSON.stringify(confirmedRequestOf(confirmedSelectionOf(taskId, frozen)))}`,
    "The host fills in this request for you. Its props reach the scene as they are, and cannot be changed.",
    ...section(
      "Sample texts of the style, which say nothing about the user. The user was asked and left them in; show them as they are, and say in your answer which they were",
      remainingSamples(generation.clipCustomization?.fields ?? [], style.editableSchema),
    ),
    ...scene,
  ].join("\n");
}

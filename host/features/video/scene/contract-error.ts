// How a scene is refused. Kept apart from the check itself, which loads a compiler.

/** What the model is told for each reason, so that its one correction can succeed. */
export const VIDEO_CORVANTA_SOURCE_REJECTION_GUIDANCE = {
  parse_failed: "Submit one complete, syntactically valid TSX module, without Markdown fences or prose around it.",
  missing_scene_export: 'Declare the component as "export const Scene = (props) => …" or "export function Scene".',
  computed_property_not_allowed:
    "Brackets may hold only a literal number: replace list[i] with list.at(i) or list.map(…), and record[key] with dot access.",
  required_prop_not_consumed:
    "Export Scene as a plain function that takes clipCustomization from its first parameter and uses it in its body.",
  commonjs_not_allowed: "Use ES imports and exports only; remove require, module.exports and registerRoot.",
  resource_not_allowed:
    'Remove web addresses and absolute paths. Import staticFile from "remotion" under that name and write src={staticFile("alias")} directly in the attribute, with the literal alias of a supplied asset.',
  unsafe_jsx: "Remove iframe elements and dangerouslySetInnerHTML; draw with ordinary elements and SVG.",
  network_not_allowed: "Remove all network access and workers; a scene has only its props and the supplied assets.",
  forbidden_global:
    "Use no browser or process globals; take the size from useVideoConfig() and the time from useCurrentFrame().",
  nondeterministic_source:
    'Remove Math.random, clocks and crypto; derive values from the frame, or use random(seed) from "remotion".',
  timer_not_allowed: "Remove timers; derive all timing from useCurrentFrame().",
  dynamic_code_not_allowed:
    "Write JSX, and remove createElement, eval, Function, WebAssembly and any use of constructor, prototype or __proto__.",
  import_not_allowed:
    'Use static imports from "react" and named imports from "remotion" only, and no reference directives.',
  props_not_allowed: "Pass the props exactly as the task gives them: plain JSON, unchanged.",
  asset_not_allowed: "Refer only to the asset aliases that the task lists.",
  source_bounds: "Submit one non-empty, shorter module, with the duration that the task gives.",
  unknown: 'Submit one self-contained TSX module that exports Scene and imports only from "react" and "remotion".',
} as const;

/**
 * Derived from the guidance table, so a new reason can't be used before it has a text for the
 * model, and looking up the text for a reason can't miss.
 */
export type VideoCorvantaSourceContractReason = keyof typeof VIDEO_CORVANTA_SOURCE_REJECTION_GUIDANCE;

/** Line and column count from 1. */
export interface VideoCorvantaSourceDiagnostic {
  identifier: string;
  line: number;
  column: number;
}

/** The first row with a match names the reason. */
const REASON_WORDS: [VideoCorvantaSourceContractReason, string[]][] = [
  ["parse_failed", ["parse failed"]],
  ["missing_scene_export", ["must export scene", "canonical src/scene.tsx"]],
  ["computed_property_not_allowed", ["computed property"]],
  ["required_prop_not_consumed", ["required scene prop"]],
  ["commonjs_not_allowed", ["require", "module.exports", "registerroot"]],
  ["resource_not_allowed", ["staticfile", "external resource", "absolute path", "resource attribute", "unknown asset"]],
  ["unsafe_jsx", ["unsafe jsx"]],
  ["network_not_allowed", ["network access"]],
  ["forbidden_global", ["forbidden global"]],
  ["nondeterministic_source", ["nondeterministic"]],
  ["timer_not_allowed", ["timer"]],
  ["dynamic_code_not_allowed", ["dynamic code", "constructor access", "webassembly", "createelement"]],
  ["import_not_allowed", ["import", "reference directive"]],
  ["props_not_allowed", ["props"]],
  ["asset_not_allowed", ["asset"]],
  ["source_bounds", ["source", "duration"]],
];

/**
 * Derives the reason from the wording of a message, without regard to case. Words match anywhere,
 * so "import" also fits "imported". The order of the rows decides between several matches:
 * "required scene prop" also contains "require", and its row must stay above the one for CommonJS.
 * Likewise "unknown asset" has to be met before the plain "asset", and "parse failed" before
 * "source".
 */
export function classifyVideoCorvantaSourceContractReason(message: string): VideoCorvantaSourceContractReason {
  const text = message.toLowerCase();
  // `find` stops at the first row that fits. A message that fits none becomes "unknown", which has
  // guidance of its own but no row.
  return REASON_WORDS.find(([, words]) => words.some((word) => text.includes(word)))?.[0] ?? "unknown";
}

/**
 * Carries a machine-readable reason beside the message, so that a caller can choose the guidance
 * without reading the text itself.
 */
export class VideoCorvantaSourceContractError extends Error {
  override readonly name = "VideoCorvantaSourceContractError";
  readonly reason: VideoCorvantaSourceContractReason;
  /**
   * Undefined where the refusal has no position to point at, as with every error from `refuse`.
   */
  readonly diagnostic: VideoCorvantaSourceDiagnostic | undefined;

  /**
   * The default applies when `reason` is left out or passed as undefined, so a caller can add a
   * diagnostic and still have the reason derived from the message. An explicit reason skips the
   * classification.
   */
  constructor(
    message: string,
    reason = classifyVideoCorvantaSourceContractReason(message),
    diagnostic?: VideoCorvantaSourceDiagnostic,
  ) {
    super(message);
    this.reason = reason;
    this.diagnostic = diagnostic;
  }
}

/**
 * The reason depends on the message alone here, so rewording a message can change which guidance
 * the model gets; check it against the rows above. The return type `never` lets the compiler treat
 * code after a call as unreachable, so a value tested before it is narrowed.
 */
export function refuse(message: string): never {
  throw new VideoCorvantaSourceContractError(message);
}

/*
 * Builds the text that asks for one attached character picture to be redrawn as a sheet of 16
 * animation frames. The chosen action selects a fixed motion text, the user's own wish follows as
 * a line if there is one, and the layout rules close the prompt. The numbers hang together: 4
 * columns by 4 rows give the 16 frames that the motions count through, so another frame count
 * means changing the motions, the loop sentence and the layout lines together.
 */
import type { SpriteActionId } from "../../../../shared/media/panel-images.ts";

/** Goes into the debug log; raise it with every change of the wording. */
export const SPRITE_PROMPT_VERSION = "sprite-sheet-1";

/**
 * Added only to motions that repeat. Jump, attack, cast, hurt and death end in a pose of their own
 * and leave it out.
 */
const LOOP = "Frame 16 leads smoothly back into frame 1.";

/**
 * The `Record` type makes the compiler demand a text for each action. Where a text names frame
 * ranges, they cover 1 to 16 without gap or overlap, as attack does with 1-5, 6-9, 10-12 and
 * 13-16.
 */
const MOTIONS: Record<SpriteActionId, string> = {
  idle: `Standing at ease: one slow breath in (frames 1-8) and out (9-16), hair and clothes swaying slightly, feet planted. ${LOOP}`,
  walk: `A walk cycle on the spot: contact, down, passing and up for the left step (1-8), then for the right (9-16), arms swinging against the legs. ${LOOP}`,
  run: `A run cycle on the spot, leaning forward: push-off, flight and landing of the left stride (1-8), then of the right (9-16). ${LOOP}`,
  jump: "One jump on the spot: crouch (1-4), take-off and rise (5-8), peak and fall (9-12), landing and standing up (13-16).",
  attack:
    "One attack with the character's own weapon or fists: wind-up (1-5), fast strike (6-9), follow-through (10-12), back to the stance (13-16).",
  cast: "Casting a spell: gathering a small glow in the hands (1-7), releasing it forward (8-11), back to the stance (12-16).",
  hurt: "Being hit from the front: impact (1-3), recoil (4-8), regaining balance (9-13), back to the stance (14-16).",
  death:
    "Being defeated, without blood: stagger (1-5), sinking to the knees (6-10), falling (11-14), lying still (15-16).",
  custom: `One continuous movement, spread evenly over the frames. ${LOOP}`,
};

export function buildSpritePrompt(action: SpriteActionId, customPrompt: string): string {
  // A blank wish trims to an empty string, and the empty spread below then leaves no blank line. "
  // waves " gives "Also: waves" for walk, but "The movement: waves" for custom.
  const wish = customPrompt.trim();
  return [
    "Turn the character of the attached picture into a sprite sheet of 16 animation frames.",
    `Motion: ${MOTIONS[action]}`,
    ...(wish ? [`${action === "custom" ? "The movement" : "Also"}: ${wish}`] : []),
    "- Exactly 4 columns by 4 rows of equal cells that fill the canvas, read from left to right and top to bottom.",
    "- The same character in every cell: design, colours, proportions and art style as in the picture.",
    "- The whole body, facing right, at one scale, centred on the same ground line, with a margin to the cell's edges.",
    "- One flat, plain background colour that doesn't occur in the character. No grid lines, numbers, text or shadows.",
  ].join("\n");
}

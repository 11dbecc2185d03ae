/*
 * Makes the tutorial's story available in the language of the page. The Chinese story comes from
 * the shared sample and the English one stands here; tutorialSample puts the chosen texts into a
 * new object with new shot objects, so edits to them during the tutorial don't reach the shared
 * sample.
 */
import { DRAMA_TUTORIAL_SAMPLE } from "../../../../shared/drama/tutorial-sample.ts";
import { defineTexts } from "../../../texts/texts.ts";

export type TutorialSample = typeof DRAMA_TUTORIAL_SAMPLE;

const { title, brief, shots } = DRAMA_TUTORIAL_SAMPLE;

/**
 * Titles and prompts are numbered by the shot's position: shot 0 uses title0 and prompt0. With a
 * fourth shot the lookup would ask for title3, and the cast to 0 | 1 | 2 keeps the compiler from
 * noticing, so texts have to be added along with a shot.
 */
const t = defineTexts({
  title: { "zh-CN": title, "en-US": "The Empty City" },
  brief: {
    "zh-CN": brief,
    "en-US":
      "Rick wakes in an abandoned hospital. The corridors are empty. He follows the lamps that still burn to find out what happened here.",
  },
  title0: { "zh-CN": shots[0]!.title, "en-US": "Awake" },
  title1: { "zh-CN": shots[1]!.title, "en-US": "The empty corridor" },
  title2: { "zh-CN": shots[2]!.title, "en-US": "To the exit" },
  prompt0: {
    "zh-CN": shots[0]!.prompt,
    "en-US":
      "An abandoned ward at dawn, cold daylight from the window at the left. Rick slowly sits up in bed and looks outside. The camera pushes in slowly.",
  },
  prompt1: {
    "zh-CN": shots[1]!.prompt,
    "en-US":
      "A dark hospital corridor, its lamps flickering, a wheelchair overturned by the wall. Rick walks alone toward the light at its end. The camera follows slowly.",
  },
  prompt2: {
    "zh-CN": shots[2]!.prompt,
    "en-US":
      "The double doors open and warm light falls into the hall. Rick stops in the doorway and looks back into the dark. The camera pushes in slowly.",
  },
  refined: {
    "zh-CN": "瑞克在门口停住，回望空荡的走廊，镜头缓慢推近。",
    "en-US": "Rick stops in the doorway and looks back along the empty corridor. The camera pushes in slowly.",
  },
});

/** A copy in the language of the page; the tutorial changes it. */
export const tutorialSample = (): TutorialSample => ({
  ...DRAMA_TUTORIAL_SAMPLE,
  title: t("title"),
  brief: t("brief"),
  shots: shots.map(({ poster }, index) => ({
    title: t(`title${index as 0 | 1 | 2}`),
    prompt: t(`prompt${index as 0 | 1 | 2}`),
    poster,
  })),
});

/** What the AI makes of the first shot when it is asked to revise it. */
export const refinedPrompt = (): string => t("refined");

/*
 * Makes one opener per tutorial mode, with media addresses collected at build time.
 */
import { openDramaTutorial } from "../../../page/features/drama/tutorial/tutorial.ts";

const addresses = import.meta.glob<string>("../../../resources/drama-tutorial/*.{jpg,mp4}", {
  query: "?url",
  import: "default",
  eager: true,
});

const open = (mode: "quick" | "professional") => () => {
  const resolveMedia = async (file: string) => addresses[`../../../resources/drama-tutorial/${file}`]!;
  // The timer lets the current task finish first, so `.drama-root` need not exist until then.
  setTimeout(() => openDramaTutorial(document.querySelector(".drama-root")!, { mode, resolveMedia }));
};

export const tutorialScreens = { "tutorial-quick": open("quick"), "tutorial-professional": open("professional") };

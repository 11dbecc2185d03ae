import { frameTexts } from "./frame-texts.ts";
import { defineTexts } from "./texts.ts";
import { workbenchTexts } from "./workbench-texts.ts";

/** The texts that all regions of the shell share. */
export const shellTexts = { ...frameTexts, ...workbenchTexts };

export const t = defineTexts(shellTexts);

import { wecomInEnglish } from "../../shared/wecom/english.ts";
import { currentLanguage } from "./texts.ts";

/** A text that the host has worded for WeCom, in the user's language. */
export const wecomText = (text: string): string => (currentLanguage() === "en-US" ? wecomInEnglish(text) : text);

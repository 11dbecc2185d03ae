/*
 * Turns a failed revision into text for the reader: the host's own message in Chinese, otherwise
 * an English sentence chosen by the message's first words, or by its error code if none fits.
 */
import type { RevisionError, RevisionErrorCode } from "../../../../shared/media/revision/records.ts";
import { currentLanguage } from "../../../texts/texts.ts";

// The host words its failures in Chinese. What an English reader has to know beyond the code is found by its first words.
const ENGLISH: readonly (readonly [start: string, text: string])[] = [
  ["参考素材", "A reference has been deleted or can't be read. Choose it again."],
  ["参考图片已不可用", "A reference picture is gone. Choose it again."],
  ["参考图片无法读取", "The model can't use a reference picture. Take a PNG, JPEG or WebP."],
  ["AI 修订请求超时", "The AI took too long. The prompt is unchanged; try again."],
  ["AI 修订模型尚未配置", "The AI model isn't set up, or refused the key. Check the models in the settings."],
  ["AI 修订服务繁忙", "The AI is busy. Try again later."],
];

/**
 * The record type demands a text for each code, which makes this the fallback for a message that
 * no start matches.
 */
const BY_CODE: Record<RevisionErrorCode, string> = {
  invalid_request: "This request couldn't be used. The prompt is unchanged; check it and try again.",
  provider_unavailable: "The AI can't revise prompts at the moment. The prompt is unchanged; try again later.",
  provider_invalid: "The AI gave no usable revision. The prompt is unchanged; try again or say it in other words.",
  stale_context: "The prompt has changed. Ask for a revision of the current one.",
};

/**
 * The opening words win over the code: "AI 修订服务繁忙…" gives the busy text whatever `code` says.
 * Rewording a start on the host's side brings back the general text.
 */
export function revisionErrorText({ code, message }: RevisionError): string {
  if (currentLanguage() === "zh-CN") return message;
  return ENGLISH.find(([start]) => message.startsWith(start))?.[1] ?? BY_CODE[code];
}

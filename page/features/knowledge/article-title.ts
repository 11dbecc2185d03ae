import { currentLanguage } from "../../texts/texts.ts";

/** The host begins an imported file's title in Chinese, whichever language the user reads. */
export const articleTitle = ({ title }: { title: string }): string =>
  currentLanguage() === "zh-CN" ? title : title.replace(/^资料入库：/, "");

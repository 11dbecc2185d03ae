import { defineTexts } from "../texts/texts.ts";

const t = defineTexts({
  damaged: {
    "zh-CN": "“{name}”已损坏或不完整，请换一张图片。",
    "en-US": "“{name}” is damaged or incomplete. Choose another picture.",
  },
});

/** Others, such as HEIC, are left to whoever reads them. */
const DECODED_TYPES = /^image\/(?:png|jpeg|webp|gif|bmp)$/;

/**
 * Names the first picture that can't be decoded whole; empty if there is none. Shown in the page, a picture that was cut
 * short looks merely unfinished.
 */
export async function damageIn(files: readonly File[]): Promise<string> {
  for (const file of files) {
    if (!DECODED_TYPES.test(file.type)) continue;
    const picture = await createImageBitmap(file).catch(() => null);
    if (!picture) return t("damaged", { name: file.name });
    picture.close();
  }
  return "";
}

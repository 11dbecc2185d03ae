import { constants, copyFile, mkdir } from "node:fs/promises";
import { join, parse } from "node:path";
import type { Download } from "playwright-core";

/** Keeps what a page downloads in the user's folder, beside earlier files of the same name. The browser alone would drop it. */
export async function keepDownload(download: Download, folder: string): Promise<void> {
  try {
    const file = await download.path();
    await mkdir(folder, { recursive: true });
    const { name, ext } = parse(download.suggestedFilename());
    console.log(`Downloaded: ${await copyToFreeName(file, (number) => join(folder, `${name}${number}${ext}`))}`);
    await download.delete();
  } catch (error) {
    console.error(`${download.suggestedFilename()} was not downloaded:`, error);
  }
}

async function copyToFreeName(file: string, nameFor: (number: string) => string): Promise<string> {
  for (let count = 1; ; count++) {
    const target = nameFor(count === 1 ? "" : ` (${count})`);
    try {
      await copyFile(file, target, constants.COPYFILE_EXCL);
      return target;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    }
  }
}

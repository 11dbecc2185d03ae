import { letOthersRun } from "../../../core/time-slices.ts";

const TAG = "<".charCodeAt(0);
/** What looks like a tag in these is none, and a program may be megabytes of it. */
const programs = [
  { start: /^script\b/i, ends: ["</script", "</SCRIPT"] },
  { start: /^style\b/i, ends: ["</style", "</STYLE"] },
];

/** Whether a page has more elements than `most`, without reading it as one. */
export async function hasMoreElements(page: Buffer, most: number): Promise<boolean> {
  let count = 0;
  for (let at = page.indexOf(TAG); at >= 0; at = page.indexOf(TAG, at + 1)) {
    const name = page.toString("latin1", at + 1, at + 8);
    if (!/^[a-z]/i.test(name)) continue;
    if (++count > most) return true;
    if (count % 1_000 === 0) await letOthersRun();
    const program = programs.find(({ start }) => start.test(name));
    if (!program) continue;
    const ends = program.ends.map((end) => page.indexOf(end, at)).filter((end) => end >= 0);
    if (ends.length === 0) break;
    at = Math.min(...ends);
  }
  return false;
}

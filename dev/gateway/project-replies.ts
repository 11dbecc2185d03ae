// What the practice partner writes when it is asked for the files of a game or of a cloned site.
import { SUMMARY_MARKER } from "../../host/features/website-cloner/pack/pack-records.ts";
import { practiceGame } from "../website-cloner/practice-game.ts";
import { practiceSite } from "../website-cloner/practice-site.ts";
import type { ModelReply, ModelRequest } from "./model-call.ts";
import type { GatewayFeature } from "./routes.ts";

const folderLine = /(?:[Pp]roject directory|website-cloner project at): (.+)/;
/**
 * Matches at the start of any line, and takes both "Required files" and "Missing required files".
 */
const filesLine =
  /^(?:Files of this response|Repair only these files in this response|(?:Missing r|R)equired files): (.+)/m;

export const projects: GatewayFeature = {
  reply(prompt, results, request) {
    const folder = folderLine.exec(prompt)?.[1];
    const contents = folder && (prompt.includes("Game Live Demo") ? practiceGame : siteOf(request));
    if (!contents) return null;
    // Paths come back with forward slashes, since the keys they are looked up by are compared
    // literally: `src\a.ts` becomes `src/a.ts`.
    const listed = filesLine.exec(prompt)?.[1]?.replaceAll("\\", "/").split(", ");
    if (listed) return writing(folder, contents, listed);
    // Without a file list, results mean that the rewrite has been done. Answering in text instead
    // of more calls ends the round.
    if (results.length > 0) return { text: "已按构建输出重写了出错的文件。" };
    // Reads from the last build output on, so files named earlier in the prompt aren't rewritten.
    const buildOutput = prompt.slice(prompt.lastIndexOf("Build error output"));
    const named = Object.keys(contents).filter((path) => buildOutput.includes(path));
    return writing(folder, contents, named);
  },
};

function siteOf({ turns }: ModelRequest): Record<string, string> | null {
  const texts = turns.flatMap((turn) => (turn.kind === "message" ? turn.text : []));
  // The latest message with the marker wins, and of it the part after the first marker.
  const summary = texts.findLast((text) => text.includes(SUMMARY_MARKER))?.split(SUMMARY_MARKER)[1];
  // Starts at a line that is just an opening brace and ends at the first line that begins with a
  // closing one. Indented inner braces don't end it.
  const json = /^\{$.*?^\}/ms.exec(summary ?? "")?.[0];
  return json ? practiceSite(JSON.parse(json)) : null;
}

function writing(folder: string, contents: Record<string, string>, paths: readonly string[]): ModelReply {
  // Paths that the practice project doesn't have are dropped without a word.
  const known = paths.filter((path) => path in contents);
  return {
    toolCalls: known.map((path) => ({
      name: "write_file",
      input: { path: `${folder}/${path}`, content: contents[path] },
    })),
  };
}

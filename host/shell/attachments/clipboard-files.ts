/*
 * Turns what the clipboard holds into prompt attachments. File references are gathered from the
 * clipboard formats that a parser recognizes, with a PowerShell query as a second try on Windows,
 * and then narrowed to paths that exist. A picture has no path yet, so its PNG bytes are first
 * written below the temporary folder. Both routes end in the attachment-record helpers with the
 * source "paste".
 */
import { existsSync } from "node:fs";
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Clipboard } from "../../../desktop/desktop-runtime.ts";
import type { PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import { uniqueMoment } from "../../core/clock.ts";
import type { Platform } from "../../core/platform.ts";
import { runProgram } from "../../core/programs/run-program.ts";
import { PASTED_PICTURES } from "../../sessions/threads/pasted-files.ts";
import { toPromptAttachment, toPromptAttachments } from "./attachment-record.ts";
import {
  parseClipboardDropFiles,
  parseClipboardFileNameA,
  parseClipboardFileNameW,
  parseClipboardUriList,
  parseMacFilenameBuffer,
} from "./clipboard-formats.ts";

type FormatReader = Pick<Clipboard, "formats" | "readBytes">;

const FILE_DROP_SCRIPT = [
  // Redirected output is otherwise in the console's code page, which garbles Chinese paths.
  "[Console]::OutputEncoding = [System.Text.Encoding]::UTF8",
  "Add-Type -AssemblyName System.Windows.Forms",
  "$list = [System.Windows.Forms.Clipboard]::GetFileDropList()",
  "foreach ($item in $list) { Write-Output $item }",
].join("; ");

export async function readClipboardFileAttachments(
  clipboard: FormatReader,
  platform: Platform,
  run = runProgram,
): Promise<PromptAttachmentSnapshot[]> {
  let paths = await collectClipboardFilePaths(clipboard, platform);
  // Starts a process, so it runs only when no format gave a path. Paths that were found but don't
  // exist don't bring it about.
  if (paths.length === 0 && platform === "win32") paths = await parseClipboardPathsFromPowerShell(run);
  // Also drops the empty string that splitting leaves after the last line break: "a\r\n" gives "a"
  // and "", and nothing exists at "".
  const existing = paths.map((path) => path.trim()).filter((path) => existsSync(path));
  // One file can be named by several formats at once; the Set keeps it from being attached twice.
  return toPromptAttachments(new Set(existing), "paste");
}

export async function readClipboardImageAttachment(
  clipboard: Pick<Clipboard, "readImage">,
  temporaryFolder: string,
): Promise<PromptAttachmentSnapshot | null> {
  const png = await clipboard.readImage();
  if (!png) return null;
  const folder = join(temporaryFolder, PASTED_PICTURES);
  const path = join(folder, `clipboard-${uniqueMoment()}.png`);
  await mkdir(folder, { recursive: true });
  await writeFile(path, png, { mode: 0o600 });
  return toPromptAttachment(path, "paste");
}

async function collectClipboardFilePaths(clipboard: FormatReader, platform: Platform): Promise<string[]> {
  const paths: string[] = [];
  for (const format of await clipboard.formats()) {
    const parse = parserOf(format.toLowerCase(), platform);
    // The parser is chosen by the lower-case name, but the bytes are requested under the name the
    // clipboard gave.
    if (parse) paths.push(...parse(Buffer.from(await clipboard.readBytes(format))));
  }
  return paths;
}

function parserOf(format: string, platform: Platform): ((bytes: Buffer) => string[]) | undefined {
  if (/^text\/uri-list$|file-?url/.test(format)) return (bytes) => parseClipboardUriList(bytes.toString(), platform);
  if (platform === "darwin" && format.includes("filename")) return parseMacFilenameBuffer;
  // From here the order matters: "filenamew" also contains "filename", so the wide form has to be
  // tested first or UTF-16 names would be read as single bytes.
  if (format.includes("hdrop")) return parseClipboardDropFiles;
  if (format.includes("filenamew")) return parseClipboardFileNameW;
  if (format.includes("filename")) return parseClipboardFileNameA;
  return undefined;
}

async function parseClipboardPathsFromPowerShell(run: typeof runProgram): Promise<string[]> {
  // Windows Forms reads the clipboard only from a single-threaded apartment, hence -STA.
  const args = ["-NoProfile", "-STA", "-ExecutionPolicy", "Bypass", "-Command", FILE_DROP_SCRIPT];
  const { exitCode, stdout } = await run("powershell.exe", args, { timeoutMs: 10_000 });
  return exitCode === 0 ? stdout.split(/\r?\n/) : [];
}

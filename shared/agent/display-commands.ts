// The command texts of the host's own actions. They are stored in records and read back, so their form is fixed.

export type ActionCommandName =
  | "Fetch-Url"
  | "Search-Web"
  | "Inspect-Image"
  | "Read-Document"
  | "Download-Paper-Resources"
  | "Scan-Pdf-Directory"
  | "Scan-Pdf-Resume-School-Ranking";

/** The name and its values in double quotes, with nothing escaped. */
export function actionCommand(name: ActionCommandName, ...values: string[]): string {
  return [name, ...values.map((value) => `"${value}"`)].join(" ");
}

/** The values of an action's command text; null for any other command. */
export function quotedArguments(name: ActionCommandName, command: string): string[] | null {
  return new RegExp(`^${name}\\s+"(.*)"$`, "is").exec(command.trim())?.[1]?.split('" "') ?? null;
}

export interface PdfScanCommand {
  directoryPath: string;
  /** Null for a ranking, which has none. */
  keyword: string | null;
  outputPath: string | null;
}

/** Reads back a PDF folder scan or a resume school ranking. */
export function parsePdfScanCommand(command: string): PdfScanCommand | null {
  const [resumes, , report] = quotedArguments("Scan-Pdf-Resume-School-Ranking", command) ?? [];
  if (resumes && report) return { directoryPath: resumes, keyword: null, outputPath: report };
  const [directoryPath, keyword, outputPath] = quotedArguments("Scan-Pdf-Directory", command) ?? [];
  if (!directoryPath || keyword === undefined) return null;
  return { directoryPath, keyword: keyword || null, outputPath: outputPath || null };
}

const transferVerbs = {
  copy_file: "Copy",
  move_file: "Move",
  copy_directory: "Copy folder",
  move_directory: "Move folder",
} as const;

export interface Transfer {
  kind: keyof typeof transferVerbs;
  sourcePath: string;
  destinationPath: string;
}

export function transferCommand({ kind, sourcePath, destinationPath }: Transfer, createdFolder?: string): string {
  const prefix = createdFolder === undefined ? "" : `Create destination folder “${createdFolder}” if needed, then `;
  return `${prefix}${transferVerbs[kind]} “${sourcePath}” → “${destinationPath}”`;
}

export function parseTransferCommand(command: string): Transfer | null {
  const [, verb, folder, sourcePath, destinationPath] =
    /^(?:Create destination folder “.*?” if needed, then )?(Copy|Move)( folder)? “(.+)” → “(.+)”$/s.exec(
      command.trim(),
    ) ?? [];
  if (!sourcePath || !destinationPath) return null;
  return { kind: `${verb === "Move" ? "move" : "copy"}_${folder ? "directory" : "file"}`, sourcePath, destinationPath };
}

/** A program with its arguments as one line to read; it is never run. */
export function commandForDisplay(executable: string, args: readonly string[]): string {
  return [executable, ...args]
    .map((word) => (/^[^\s"'`$&|;<>()*?!{}[\]]+$/.test(word) ? word : `"${word.replaceAll('"', '\\"')}"`))
    .join(" ");
}

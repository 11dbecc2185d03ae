// Reads back the commands of the host's own actions, as an execution record shows them.
export interface ResumeScanContext {
  directoryPath: string;
  keyword: string | null;
  /**
   * Null when the command ends after the keyword, because the third quoted part of a directory
   * scan is optional.
   */
  outputPath: string | null;
  isSchoolRanking: boolean;
}

const schoolRanking = /^Scan-Pdf-Resume-School-Ranking "([^"]+)" "[^"]*" "([^"]+)"$/i;
const directoryScan = /^Scan-Pdf-Directory "([^"]+)" "([^"]*)"(?: "([^"]+)")?$/i;
const transfer = /^(?:Create destination folder “.+” if needed, then )?(?:Copy|Move)(?: folder)? “(.+)” → “(.+)”$/i;
const batchWrite = /^Write \d+ generated files into (.+)$/;

export function extractResumeScanContext(command: string): ResumeScanContext | null {
  // A failed match gives null, and the empty array in its place leaves both names undefined, so
  // control falls through to the plain directory scan.
  const [, ranked, report] = schoolRanking.exec(command) ?? [];
  if (ranked && report) return { directoryPath: ranked, keyword: null, outputPath: report, isSchoolRanking: true };
  const [, directoryPath, keyword, outputPath = null] = directoryScan.exec(command) ?? [];
  // An empty keyword becomes null: `Scan-Pdf-Directory "/cv" ""` gives directoryPath "/cv" with
  // keyword and outputPath both null.
  return directoryPath ? { directoryPath, keyword: keyword || null, outputPath, isSchoolRanking: false } : null;
}

export function extractTransferPaths(command: string): { source: string; destination: string } | null {
  const [, source, destination] = transfer.exec(command) ?? [];
  return source && destination ? { source, destination } : null;
}

export function extractGeneratedProjectDirectory(command: string): string | null {
  const target = batchWrite.exec(command)?.[1];
  // Only an absolute target counts. "/site" and "C:\site" are returned, while a relative "site"
  // gives null, since the text doesn't say which folder it starts from.
  return target && /^(?:[A-Za-z]:)?[\\/]/.test(target) ? target : null;
}

/**
 * Builds the description of the command tool from whole sentences, in one list for each shell.
 * Sentences that hold for both shells are constants used by both lists, so an edit to one reaches
 * both platforms. The lists themselves keep what differs: the syntax to use, the forms to avoid
 * and how input is given.
 */
const ordinaryCommands = "Set operation to command for ordinary commands.";
/**
 * Tells the model to join steps because a second command needing approval would not run in the
 * same reply.
 */
const approvals =
  "Of the commands that need the user's approval one runs per reply, and none beside file changes: join steps that belong together into one command.";
const waiting = "To wait for something, let the command sleep: up to ten minutes at a time.";
const outputFiles =
  "Put files that you want to read into the workspace: read_file can't open what a command leaves elsewhere.";
/**
 * The four operation names and the two path fields are spelled out here, so they have to stay in
 * step with the tool's parameters.
 */
const transfers =
  "For file or folder copy/move, set operation to copy_file, move_file, copy_directory, or move_directory and provide complete source_path and destination_path. Missing folders are made, and the user is asked once for all copies and moves of a reply.";
const references =
  "For referential requests such as “move it back”, infer the exact paths from Recent execution facts when one prior transfer is unambiguous; ask only when multiple candidates remain.";
/**
 * Closes both lists, after the rules on transfers that its first sentence refers back to.
 */
const lastSentences = [
  "After approval the Host itself carries out the verified transfer with its own file system operations.",
  "Use read_file before run_command when reading PDF, DOCX, XLSX, CSV, Markdown, or text files.",
  "read_file uses built-in DocumentEvidence; do not install a third-party parser package for the initial read.",
];

/**
 * Heredocs are allowed here, whereas the PowerShell list forbids them and points to python -c or a
 * script file.
 */
const zshSentences = [
  "Run a local command or script through /bin/zsh -lc.",
  ordinaryCommands,
  "Use POSIX/zsh syntax and do not emit Windows shell forms such as cd /d or if exist.",
  "Several lines and heredocs work; the command has no other input.",
  "End a server's command with & to leave it running until the application quits, and redirect its output to a file to read it later.",
  approvals,
  outputFiles,
  waiting,
  transfers,
  references,
  ...lastSentences,
];

/**
 * The sentence on drive references stands only in this list, as drive letters have no meaning
 * under zsh.
 */
const powershellSentences = [
  "Run a local command or script in Windows PowerShell 5.1.",
  ordinaryCommands,
  "Never emit bare cmd.exe syntax such as cd /d, &&, or if exist; use PowerShell syntax or explicitly wrap the command with cmd.exe /d /c.",
  "Never use Bash heredoc syntax such as <<TAG; use python -c for a brief check or write a script file and execute it.",
  approvals,
  outputFiles,
  waiting,
  transfers,
  "Translate any Windows drive reference such as “E盘” to E:\\ and an explicitly named folder such as “E盘test文件夹” to E:\\test, but never invent a child name or different folder.",
  references,
  ...lastSentences,
];

/** What the model reads about `run_command`. */
export function runCommandToolDescription(platform: NodeJS.Platform): string {
  // Only darwin selects the zsh list; any other value gets the PowerShell one. Sentences are
  // joined by a space, so each entry must bring its own full stop.
  return (platform === "darwin" ? zshSentences : powershellSentences).join(" ");
}

/** A plain wish of a prompt, as the tool call that it stands for. */
export interface Wish {
  tool: "read_file" | "run_command" | "write_file";
  /** What the wish is about: a file or a command. */
  subject: string;
  /** More arguments than every tool takes. */
  input: Record<string, string>;
}

const verbs: Readonly<Record<string, (rest: string) => Wish | undefined>> = {
  read: readFile,
  读取: readFile,
  run: runCommand,
  运行: runCommand,
  write: writeFile,
  写入: writeFile,
};

// A verb is a wish only where a clause begins, so that "run npm run build" stays one.
const clauseWithVerb =
  /(?<=^|[\n，。；、]\s*|\b(?:and|then|please|you|to)\s+|然后|再|并|请|帮我)(?:\b(?:read|run|write)\b|读取|运行|写入)/gi;
const linkingWords = /(?:[\s,，。;；、]|\b(?:and|then|please)\b|然后|再|并|请)+$/i;

/** In the order in which the prompt names them. */
export function wishesOf(prompt: string): Wish[] {
  const found = [...prompt.matchAll(clauseWithVerb)];
  return found.flatMap(({ 0: verb, index }, place) => {
    const rest = prompt.slice(index + verb.length, found[place + 1]?.index);
    return verbs[verb.toLowerCase()]?.(rest.replace(linkingWords, "").trim()) ?? [];
  });
}

const command = /^`([^`]+)`|^(?!(?:the|a|an|it|this|that|my|your|all)\b)[\w./~-].*/i;

function runCommand(rest: string): Wish | undefined {
  const found = command.exec(rest);
  if (!found) return undefined;
  const line = found[1] ?? found[0].replace(/(?<=\w)[.?!。？！]$/, "");
  return { tool: "run_command", subject: line, input: { operation: "command", command: line, description: line } };
}

const file = /["'`“「《]([^"'`”」》\n]+\.[A-Za-z0-9]+)["'`”」》]|[\p{L}\p{N}_./\\~-]*\.[A-Za-z0-9]+/u;
const fileContent = /^[\s，,]*(?:[:：]|with\b|内容[为是]?[:：]?)\s*(.+)/is;

function readFile(rest: string): Wish | undefined {
  const found = file.exec(rest);
  const path = found?.[1] ?? found?.[0];
  return path ? { tool: "read_file", subject: path, input: { path } } : undefined;
}

function writeFile(rest: string): Wish | undefined {
  const target = readFile(rest)?.subject;
  if (!target) return undefined;
  const content = fileContent.exec(rest.replace(file, ""))?.[1] ?? `# ${target}`;
  return { tool: "write_file", subject: target, input: { path: target, content: `${content}\n` } };
}

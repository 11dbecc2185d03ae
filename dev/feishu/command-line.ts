// How the client reads its command line and reports a failure.
import { z } from "zod";

/** What the client's exit codes say. */
export const exits = { refused: 1, badArguments: 2, notPermitted: 3, offline: 4, needsConfirmation: 10 };

export class ClientFailure extends Error {
  readonly exitCode: number;
  readonly code: number | undefined;

  constructor(message: string, exitCode: number, code?: number) {
    super(message);
    this.exitCode = exitCode;
    this.code = code;
  }
}

/** A refusal by the service itself has a code. */
export function refuse(message: string, code?: number): never {
  throw new ClientFailure(message, exits.refused, code);
}

export function fail(message: string, exit: keyof typeof exits): never {
  throw new ClientFailure(message, exits[exit]);
}

const SWITCHES = ["--json", "--new", "--no-wait", "--verify", "--yes"];

/** Splits the words into the command, such as "task tasks patch", and its options, of which a switch is `true`. */
export function splitCommandLine(words: readonly string[]) {
  const end = words.findIndex((word) => word.startsWith("--"));
  const command = words.slice(0, end < 0 ? undefined : end).join(" ");
  const given: Record<string, string | true> = {};
  for (let index = end < 0 ? words.length : end; index < words.length; index++) {
    const word = words[index]!;
    if (!word.startsWith("--")) fail(`unexpected argument: ${word}`, "badArguments");
    given[word.slice(2)] = SWITCHES.includes(word) || (words[++index] ?? fail(`${word} needs a value`, "badArguments"));
  }
  return { command, given };
}

/** Refuses an option that the command doesn't know, and a value that it doesn't take. */
export function readOptions<Options extends z.ZodObject>(options: Options, given: object): z.output<Options> {
  const unknown = Object.keys(given).find((name) => !(name in options.shape));
  if (unknown) refuse(`unknown flag: --${unknown}`);
  const { data, error } = options.safeParse(given);
  return data ?? fail(z.prettifyError(error!), "badArguments");
}

/** An option that holds JSON. */
export const jsonOption = <Content extends z.ZodType>(content: Content) =>
  z
    .string()
    .transform((text, context): unknown => {
      try {
        return JSON.parse(text);
      } catch {
        context.addIssue("not JSON");
        return z.NEVER;
      }
    })
    .pipe(content);

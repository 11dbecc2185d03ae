import { currentLanguage } from "../../texts/texts.ts";

/** Derives anew only when an argument or the language has changed, so that a render doesn't cost what the vault holds. */
export function rememberLast<Arguments extends unknown[], Result>(
  derive: (...inputs: Arguments) => Result,
): (...inputs: Arguments) => Result {
  let last: { key: unknown[]; result: Result } | undefined;
  return (...inputs) => {
    const key = [currentLanguage(), ...inputs];
    if (!last?.key.every((part, index) => part === key[index])) last = { key, result: derive(...inputs) };
    return last.result;
  };
}

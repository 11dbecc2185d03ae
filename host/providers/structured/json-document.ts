// Finds the one JSON document of an answer. A fence or a short preface is forgiven; a second document or anything after
// the first one is not, since nobody could tell which of them was meant.
import { StructuredProviderError, type StructuredResponseDiagnostics } from "../provider-errors.ts";

export type StructuredResponseShape = NonNullable<StructuredResponseDiagnostics["responseShape"]>;

export interface JsonDocument {
  value: unknown;
  responseShape: StructuredResponseShape;
}

/**
 * Counted in UTF-16 units after trimming; 512 passes and 513 does not.
 */
const longestPreface = 512;

/** Never leaves this subject: to the caller the answer is invalid, in whatever way. */
export class StructuredJsonExtractionError extends Error {
  readonly responseShape: StructuredResponseShape;

  constructor(responseShape: StructuredResponseShape, message: string) {
    super(message);
    this.responseShape = responseShape;
  }
}

/**
 * Tries the strictest reading first: the whole text, then a fence around all of it, then the first
 * bracketed document behind a preface. Each failure names the shape that was seen.
 */
export function extractSingleJsonDocument(raw: string): JsonDocument {
  const text = raw.trim();
  if (!text) throw new StructuredJsonExtractionError("empty", "Structured provider returned an empty response.");
  // Only here and inside a fence can a bare value such as 1 or null be the document; the search
  // further down looks for an object or a list.
  const whole = parseJsonCandidate(text);
  if (whole) return { ...whole, responseShape: "json" };

  // The s flag lets the dot cross line breaks. Words after the closing fence prevent a match, so
  // such an answer falls through to the bracket search and ends as multiple_json.
  const fenced = /^```(?:json)?(.*)```$/is.exec(text)?.[1];
  if (fenced !== undefined) {
    // Once the fence matches there is no fallback: a yaml label stays in the captured text, fails
    // to parse and is reported as fenced_json.
    const document = parseJsonCandidate(fenced.trim());
    if (document) return { ...document, responseShape: "fenced_json" };
    throw new StructuredJsonExtractionError(
      "fenced_json",
      "Structured provider returned an invalid fenced JSON document.",
    );
  }

  // The first bracket decides, even one that belongs to the preface.
  const start = text.search(/[{[]/);
  if (start < 0) throw invalid("Structured provider did not return a JSON document.");
  const end = balancedJsonEnd(text, start);
  if (end === undefined) throw invalid("Structured provider returned an incomplete JSON document.");
  // The end is exclusive. In 'Result: {"a":1}' the start is 8 and the end 15. Matching brackets do
  // not prove valid JSON: {a:1} gets this far and fails to parse.
  const document = parseJsonCandidate(text.slice(start, end));
  if (!document) throw invalid("Structured provider returned an invalid JSON document.");
  // Checked only after the first document parsed, so a broken first document is invalid rather
  // than one of several.
  if (text.slice(end).trim()) {
    throw new StructuredJsonExtractionError(
      "multiple_json",
      "Structured provider returned more than one JSON document.",
    );
  }
  const preface = text.slice(0, start).trim();
  if (preface.length > longestPreface) {
    throw invalid("Structured provider returned unsupported text around the JSON document.");
  }
  return { ...document, responseShape: preface ? "wrapped_json" : "json" };
}

/** Where the object or list ends that begins at `start`; nothing when its brackets do not match. */
export function balancedJsonEnd(text: string, start: number): number | undefined {
  // The closers still awaited, innermost last.
  const closers: string[] = [];
  let isInString = false;
  for (let index = start; index < text.length; index += 1) {
    const character = text[index];
    if (isInString) {
      // Skips the escaped character, so that \" does not end the string.
      if (character === "\\") index += 1;
      else if (character === '"') isInString = false;
    } else if (character === '"') isInString = true;
    else if (character === "{") closers.push("}");
    else if (character === "[") closers.push("]");
    else if (character === "}" || character === "]") {
      // In {"a":[1} the brace meets an awaited "]", and the scan gives up at once.
      if (closers.pop() !== character) return undefined;
      if (closers.length === 0) return index + 1;
    }
  }
  return undefined;
}

/** The document of an answer as its validator gives it; the diagnostics go with either failure. */
export function validateSingleJsonWithMetadata<Value>(
  raw: string,
  validate: (value: unknown) => Value,
  diagnostics: StructuredResponseDiagnostics = {},
): { value: Value; responseShape: StructuredResponseShape } {
  // The fallback counts the bytes of the text alone; a caller that knows the size of the whole
  // body should pass it.
  const responseBytes = diagnostics.responseBytes ?? Buffer.byteLength(raw);
  const refuse = (message: string, responseShape: StructuredResponseShape) =>
    new StructuredProviderError("response_invalid", message, undefined, {
      ...diagnostics,
      responseBytes,
      responseShape,
    });
  // Declared outside so that each try covers one step, and a validator's error is not mistaken for
  // a missing document.
  let document: JsonDocument;
  try {
    document = extractSingleJsonDocument(raw);
  } catch (error) {
    // The cast holds because extraction throws this class alone; parse errors are swallowed in
    // parseJsonCandidate.
    const { message, responseShape } = error as StructuredJsonExtractionError;
    throw refuse(`Structured provider did not return one valid JSON document: ${message}`, responseShape);
  }
  try {
    return { value: validate(document.value), responseShape: document.responseShape };
  } catch (error) {
    // A validator may throw something that is no Error, or one without a message.
    const reason = (error instanceof Error && error.message) || "invalid response";
    throw refuse(`Structured provider response failed schema validation: ${reason}`, document.responseShape);
  }
}

/**
 * The value is wrapped because null, false and 0 are valid documents and must differ from a failed
 * parse.
 */
function parseJsonCandidate(text: string): { value: unknown } | undefined {
  try {
    return { value: JSON.parse(text) };
  } catch {
    return undefined;
  }
}

function invalid(message: string): StructuredJsonExtractionError {
  return new StructuredJsonExtractionError("invalid", message);
}

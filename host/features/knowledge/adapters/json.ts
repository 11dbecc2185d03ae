/*
 * Puts JSON, indented by two spaces, into a fenced Markdown block. Text that fails to parse is
 * kept, less its trailing whitespace, and marked for review.
 */
import { textAdapter } from "../conversion/adapter.ts";
import { needsReview, ready } from "../conversion/source-quality.ts";

declare global {
  interface JSON {
    rawJSON(text: string): unknown;
  }
}

const fenced = (json: string) => `## Source JSON\n\n\`\`\`json\n${json}\n\`\`\``;

/** As a number, an id of more than 15 digits would be rounded. */
function keepNumbersAsWritten(_key: string, value: unknown, context?: { source: string }): unknown {
  // Raw JSON is written back digit for digit, so 1.0 doesn't become 1.
  return typeof value === "number" && context ? JSON.rawJSON(context.source) : value;
}

export const normalize = textAdapter((text) => {
  try {
    return { markdownBody: fenced(JSON.stringify(JSON.parse(text, keepNumbersAsWritten), null, 2)), quality: ready() };
  } catch {
    return {
      markdownBody: fenced(text.trimEnd()),
      quality: needsReview({ code: "invalid_json" }),
    };
  }
});

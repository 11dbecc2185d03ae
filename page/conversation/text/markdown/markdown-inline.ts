import { placeHiddenBy } from "./hidden-place.ts";
import { parseMarkdownLinkTarget } from "./link-target.ts";
import { createLocalFileLink } from "./local-file-link.ts";

interface InlineKind {
  pattern: RegExp;
  /** Nothing when the whole token stays text. */
  create(match: RegExpExecArray): HTMLElement | undefined;
}

const linkTitle = /\s(?:"[^"]*"|'[^']*')\s*$/;

/** A target with blanks may stand in angle brackets. */
const targetOf = (address: string): string => address.replace(linkTitle, "").replace(/^\s*<([^<>]*)>\s*$/, "$1");

// Labels and targets may hold one level of their own brackets: "[src/[id].ts](C:\My Files\plan (1).pdf)".
const link: InlineKind = {
  pattern: /\[((?:[^[\]]|\[[^[\]]*\])*)\]\(((?:[^()]|\([^()]*\))*)\)/y,
  create([, label = "", address = ""]) {
    const target = label === "" ? undefined : parseMarkdownLinkTarget(targetOf(address));
    if (target?.kind === "local") return createLocalFileLink(target.path, label);
    return target && createExternalLink(label, target.address);
  },
};

/** Shown as a link to the picture. An editor of the text finds the mark that makes it an image again. */
const image: InlineKind = {
  pattern: new RegExp(`!${link.pattern.source}`, "y"),
  create(match) {
    const element = link.create(match);
    if (element) element.dataset.markdownImage = "";
    return element;
  },
};

const enclosed = (tag: "strong" | "em", pattern: RegExp): InlineKind => ({
  pattern,
  create([, text = ""]) {
    const element = document.createElement(tag);
    appendInlineContent(element, text, codeOrLinkOpener);
    return element;
  },
});

// A span ends at the next run of as many backticks. A run that finds none is text, as a whole.
const code: InlineKind = {
  pattern: /(`+)(?!`)(?:(.+?)(?<!`)\1(?!`))?/sy,
  create([, ticks = "", text]) {
    if (text === undefined) return undefined;
    const element = document.createElement("code");
    element.textContent = ticks.length > 1 ? text.replace(/^ (.+) $/s, "$1") : text;
    return element;
  },
};

// Markers enclose text that neither begins nor ends with a blank; underscores inside words are text.
const kinds: Readonly<Record<string, readonly InlineKind[]>> = {
  "`": [code],
  "[": [link],
  "!": [image],
  "*": [
    enclosed("strong", /\*\*(?!\s)((?:[^*]|\*(?!\*(?!\*)))+)(?<!\s)\*\*/y),
    enclosed("em", /\*(?![\s*])([^*]+)(?<!\s)\*/y),
  ],
  _: [
    enclosed("strong", /(?<![\p{L}\p{N}])__(?!\s)((?:[^_]|_(?!_(?!_)))+)(?<!\s)__(?![\p{L}\p{N}])/uy),
    enclosed(
      "em",
      /(?<![\p{L}\p{N}])_(?![\s_])((?:[^_]|(?<=[\p{L}\p{N}])_(?=[\p{L}\p{N}]))+)(?<!\s)_(?![\p{L}\p{N}])/uy,
    ),
  ],
};

const anyOpener = /[`[*_]|!(?=\[)/g;
const codeOrLinkOpener = /[`[]|!(?=\[)/g;

export function appendInlineContent(parent: Element, text: string, opener = anyOpener): void {
  let written = 0;
  let at = 0;
  while (at < text.length) {
    opener.lastIndex = at;
    const found = opener.exec(text);
    if (!found) break;
    at = found.index;
    const token = readToken(text, at);
    if (token?.element) {
      if (at > written) parent.append(text.slice(written, at));
      parent.append(token.element);
      written = token.end;
    }
    at = token?.end ?? at + 1;
  }
  if (written < text.length) parent.append(text.slice(written));
}

export function appendInlineLines(parent: Element, lines: readonly string[]): void {
  lines.forEach((line, index) => {
    if (index > 0) parent.append(document.createElement("br"));
    appendInlineContent(parent, line);
  });
}

function readToken(text: string, at: number): { element: HTMLElement | undefined; end: number } | undefined {
  for (const { pattern, create } of kinds[text[at]!]!) {
    pattern.lastIndex = at;
    const match = pattern.exec(text);
    if (match) return { element: create(match), end: pattern.lastIndex };
  }
  return undefined;
}

function createExternalLink(label: string, address: string): HTMLElement {
  const anchor = document.createElement("a");
  anchor.href = address;
  anchor.target = "_blank";
  anchor.rel = "noopener noreferrer";
  anchor.textContent = label;
  // Added by the style sheet, so that the words stay what an editor of the text reads.
  const place = placeHiddenBy(label, address);
  if (place) anchor.dataset.leadsTo = place;
  return anchor;
}

// What makes a copy of a page editable in the user's own browser.

export const HTML_STUDIO_START_MARKER = "<!-- html-studio:start -->";
/**
 * Stripping cuts from a start marker to the nearest end marker, so this text must not occur inside
 * the block itself. The page's own export removes comments by the substring `html-studio:`, which
 * both markers therefore have to keep.
 */
export const HTML_STUDIO_END_MARKER = "<!-- html-studio:end -->";
/**
 * Marks the injected style and script elements, so that the export and the stripping still find
 * them when the marker comments are gone.
 */
export const HTML_STUDIO_RUNTIME_ATTR = "data-html-studio-runtime";

/**
 * The frame appears only once the script has set `data-html-studio` on the root. It lets clicks
 * through and lies one layer below the toolbar.
 */
const style = `
html[data-html-studio]::after { content: ""; position: fixed; inset: 4px; z-index: 2147483646; border: 2px dashed #1a8fa6; pointer-events: none; }
#html-studio-toolbar { position: fixed; top: 12px; right: 12px; z-index: 2147483647; display: flex; align-items: center; gap: 8px; padding: 8px 12px; border-radius: 10px; background: #14202a; color: #fff; font: 14px/1.5 system-ui, sans-serif; }
#html-studio-toolbar button { padding: 4px 12px; border: 0; border-radius: 6px; background: #fff; color: #14202a; font: inherit; cursor: pointer; }
`;

// Kept as text, so that the block is the same whatever the build does to our own code.
const script = `
(() => {
  if (window.__HTML_STUDIO_RUNTIME__) return;
  window.__HTML_STUDIO_RUNTIME__ = true;
  const { body, documentElement: root } = document;
  if (!body) return;
  root.setAttribute("data-html-studio", "ready");
  body.contentEditable = "true";
  body.spellcheck = false;

  const create = (tag, members) => Object.assign(document.createElement(tag), members);
  const toggle = create("button", { id: "html-studio-toggle", textContent: "Pause editing", onclick: toggleEditing });
  const download = create("button", { id: "html-studio-download", textContent: "Download HTML", onclick: exportPage });
  const toolbar = create("div", { id: "html-studio-toolbar", contentEditable: "false" });
  toolbar.append("HTML Studio", toggle, download);
  body.append(toolbar);
  addEventListener("keydown", (event) => {
    if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== "s") return;
    event.preventDefault();
    exportPage();
  });

  function toggleEditing() {
    body.contentEditable = String(!body.isContentEditable);
    toggle.textContent = body.isContentEditable ? "Pause editing" : "Resume editing";
  }

  function exportPage() {
    const copy = root.cloneNode(true);
    const added = [...copy.querySelectorAll("[${HTML_STUDIO_RUNTIME_ATTR}], #html-studio-toolbar")];
    const comments = document.createTreeWalker(copy, NodeFilter.SHOW_COMMENT);
    while (comments.nextNode()) if (comments.currentNode.data.includes("html-studio:")) added.push(comments.currentNode);
    for (const node of added) node.remove();
    copy.removeAttribute("data-html-studio");
    for (const name of ["contenteditable", "spellcheck"]) copy.querySelector("body").removeAttribute(name);
    const page = new Blob(["<!DOCTYPE html>\\n" + copy.outerHTML], { type: "text/html;charset=utf-8" });
    const link = create("a", { href: URL.createObjectURL(page), download: "editable-export.html" });
    link.click();
    URL.revokeObjectURL(link.href);
  }
})();
`;

export function buildHtmlStudioRuntimeBlock(): string {
  return [
    HTML_STUDIO_START_MARKER,
    `<style ${HTML_STUDIO_RUNTIME_ATTR}="style">${style}</style>`,
    `<script ${HTML_STUDIO_RUNTIME_ATTR}="script">${script}</script>`,
    HTML_STUDIO_END_MARKER,
  ].join("\n");
}

/**
 * Whole marked blocks go first, then single elements that lost their markers. `[^<>]*` stops at
 * the next `<`, so a page of unclosed tags isn't scanned to its end from every one of them. The
 * `s` flag lets `.*?` cross line breaks.
 */
const earlierBlocks = [
  `${HTML_STUDIO_START_MARKER}.*?${HTML_STUDIO_END_MARKER}`,
  ...["script", "style"].map((tag) => `<${tag}\\b[^<>]*${HTML_STUDIO_RUNTIME_ATTR}[^<>]*>.*?</${tag}>`),
].map((pattern) => new RegExp(`${pattern}\\s*`, "gis"));

export function stripPreviousHtmlStudioInjection(html = ""): string {
  return earlierBlocks.reduce((rest, pattern) => rest.replace(pattern, ""), html);
}

export function injectBeforeClosingTag(html: string, block: string): string {
  // Falls back from `</body>` to `</html>` to the end of the text: `<p>a` has neither, so the
  // block goes in at index 4.
  const at = (/<\/body>/i.exec(html) ?? /<\/html>/i.exec(html))?.index ?? html.length;
  // Slicing keeps the closing tag as the page spells it, and `$` sequences mean nothing here, as
  // they would in a replacement string.
  return `${html.slice(0, at)}\n${block}\n${html.slice(at)}`;
}

/**
 * Stripping comes first, so a page that already went through here still ends up with one block.
 */
export function injectHtmlStudioRuntime(html: string): string {
  return injectBeforeClosingTag(stripPreviousHtmlStudioInjection(html), buildHtmlStudioRuntimeBlock());
}

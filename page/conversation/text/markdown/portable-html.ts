// Markdown as HTML that other programs understand without our styles, as a mail or a word processor gets it.
import MarkdownIt from "markdown-it";

const markdownIt = new MarkdownIt({ breaks: true });
const { rules } = markdownIt.renderer;
// A refused link would stay in its brackets. What is no web address loses only that, below.
markdownIt.validateLink = () => true;

rules.table_open = () => '<table border="1" cellpadding="6" style="border-collapse: collapse">\n';
/** A file of this machine opens nowhere else, so only its name goes along. */
rules.link_open = (tokens, index, options, _env, renderer) =>
  /^(?:https?|mailto):/i.test(String(tokens[index]!.attrGet("href")))
    ? renderer.renderToken(tokens, index, options)
    : "<a>";
/** Nothing is fetched because somebody pastes it. */
rules.image = (tokens, index) => markdownIt.utils.escapeHtml(tokens[index]!.content);

export const portableHtml = (markdown: string): string => markdownIt.render(markdown);

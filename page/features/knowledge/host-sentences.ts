// The host words each of its warnings and reasons in one language, since it also stores them and tells them to models.
import { currentLanguage } from "../../texts/texts.ts";

/** A sentence with a file type, a number or a reason in it stands here as the pieces around that. */
const sentences: readonly [chinese: string, english: string][] = [
  // Imports
  [
    " 文字已在本机提取，图片、图表、批注和复杂版式可能有遗漏。",
    " text extraction is local and may omit images, charts, comments, or complex layout.",
  ],
  ["这个文件里没有找到可读的文字。", "No readable text was found in this file."],
  ...["docx", "pptx", "xlsx"].map((kind): [string, string] => [
    `这个 ${kind} 文件里没有找到可读的文字。`,
    `No readable text was found in this ${kind} file.`,
  ]),
  ["JSON 无法解析，已按原文保留。", "json could not be parsed and was preserved as raw text"],
  ["只列出了压缩包里的文件名，没有读取内容。", "zip extraction is not enabled in P0"],
  [
    "预览只含前 20 行，各行内容仍可检索。",
    "Preview limited to first 20 rows; full rows are preserved as indexed row records",
  ],
  ["只收录了前 5000 行。", "Row records limited to first 5000 rows"],
  ["这不是一个可以读取的文件。", "Source is not a file"],
  [
    "PDF 文本提取已完成，复杂版式、图片、表格或页眉页脚可能需要人工检查。",
    "The PDF's text was extracted. Complex layouts, images, tables, headers and footers may need a look.",
  ],
  [
    "扫描版 PDF 暂时不能读取。请先用 OCR 转成可复制文字的 PDF，或另存为 .txt/.md 后再导入。",
    "A scanned PDF can't be read yet. Run OCR on it, or save its text as .txt or .md, and import that.",
  ],
  ["PDF 已加密，请去掉密码后再导入。", "The PDF is encrypted. Remove its password and import it again."],
  ["PDF 已损坏或不是 PDF 文件，请重新导出后再导入。", "The file is damaged or is no PDF. Export it again."],
  [
    "文件已加密或是旧版 Office 格式，请去掉密码并另存后再导入。",
    "The file is encrypted or in an old Office format. Save it again without a password.",
  ],
  ["文件已损坏或不是 Office 文件", "The file is damaged or is no Office file"],
  [
    "旧版 Word .doc 暂不支持，请另存为 .docx 后再导入。",
    "Old Word files (.doc) can't be read. Save it as .docx and import that.",
  ],
  [
    "旧版 PowerPoint .ppt 暂不支持，请另存为 .pptx 后再导入。",
    "Old PowerPoint files (.ppt) can't be read. Save it as .pptx and import that.",
  ],
  [
    "旧版 Excel .xls 暂不支持，请另存为 .xlsx 或 .csv 后再导入。",
    "Old Excel files (.xls) can't be read. Save it as .xlsx or .csv and import that.",
  ],
  [
    "图片或扫描件暂时不能直接读取，请先 OCR 成可复制文字。",
    "Pictures and scans can't be read yet. Run OCR on it first.",
  ],
  [
    " 暂时不能整理，请先转成 .txt/.md/.csv/.docx/.pptx/.xlsx 或文本层 PDF。",
    " can't be read yet. Convert it to .txt, .md, .csv, .docx, .pptx, .xlsx or a PDF with text.",
  ],
  ["文件内容超过 256 MB，请拆分后再导入。", "The content is larger than 256 MB. Split it and import the parts."],
  ["文件过大，整理时内存不足，请拆分后再导入。", "The file needs too much memory. Split it and import the parts."],
  ["整理超时，文件可能过大或已损坏。", "Preparing it took too long. The file may be too large, or damaged."],
  ["文件内容不是文字，无法按这个扩展名读取。", "The file holds no text, although its extension says so."],
  [
    "无法确定文字编码，内容可能有乱码。请另存为 UTF-8 后再导入。",
    "Its encoding is unclear, so the text may be garbled. Save it as UTF-8 and import it again.",
  ],

  // Promotions
  ["请先处理当前会话中等待确认的操作。", "Answer the approval that waits in this chat first."],
  [
    "当前会话还有未完成的任务，请等它完成，或换一个会话再入库。",
    "This chat has unfinished work. Wait for it, or go to another chat.",
  ],

  // Answers
  [
    "已使用本地文字检索，未调用语义检索或回答生成。",
    "Searched by words on this computer, without semantic search or a model.",
  ],
  [
    "已使用本地文字检索，语义检索未启用或暂不可用",
    "Searched by words on this computer; semantic search is off or unavailable",
  ],
  ["已使用语义与本地文字混合检索。", "Searched by meaning and by words."],
  ["已使用本地资料目录检索。", "Listed from the library on this computer."],
  [
    "模型未能整理答案，以上是资料中最相关的片段。",
    "Reasoning synthesis unavailable; returned the most relevant local wiki excerpts.",
  ],
  ["知识库里没有足够资料回答这个问题。", "The knowledge base doesn't hold enough to answer this."],
  ["可以补充一份和这个问题相关的 Markdown，再重新提问。", "Add a Markdown file on this subject, then ask again."],
  ["可以补充一份和这个问题相关的 Markdown。", "Add a Markdown file on this subject."],
  [
    "暂时无法读取知识库资料，请检查本地 Markdown 文件。",
    "The knowledge base can't be read right now. Check its Markdown files.",
  ],
  ["暂时无法读取知识库资料。", "The knowledge base can't be read right now."],
  ["请检查本地 Markdown 文件。", "Check its Markdown files."],
];

/** The text with every sentence that is known in the reader's language. */
export function inReadersLanguage(text: string): string {
  // Each pair is tried once, in table order, on the result of the pairs before it. With a string
  // as its pattern, replace takes the first occurrence only and reads dots literally; a dollar
  // sign in a replacement would be special, and the table has none. The order matters where one
  // sentence holds another: "The knowledge base can't be read right now. Check its Markdown
  // files." must stand before its two halves, or they would match first and the whole could no
  // longer be found. Text without a known sentence, such as "EACCES: permission denied", comes
  // back unchanged.
  if (currentLanguage() === "zh-CN")
    return sentences.reduce((result, [chinese, english]) => result.replace(english, chinese), text);
  // Every language but zh-CN takes this way, from Chinese to English. "语义检索未启用或暂不可用（network）。"
  // shows why a second step follows: the table turns the words before the bracket into "semantic
  // search is off or unavailable", and the pattern then makes "（network）。" into " (network).",
  // adding the space and the full stop that the English piece lacks. The Chinese full stop is
  // optional in the pattern, but an English one is written either way. Only the first pair of
  // brackets is rewritten, and only when a sentence was replaced, so an unknown text keeps its own
  // brackets.
  const result = sentences.reduce((result, [chinese, english]) => result.replace(chinese, english), text);
  // Two of the sentences end in a reason between Chinese brackets.
  return result === text ? text : result.replace(/（(.*?)）。?/, " ($1).");
}

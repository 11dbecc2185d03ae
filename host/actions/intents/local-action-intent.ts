// Decides whether the host carries out a prompt itself. An intent takes the place of the model's answer, so only a
// request that leaves nothing to interpret gives one: whoever also wants a summary or a change gets the model.
import { existsSync } from "node:fs";
import type { LocalActionIntent } from "../../../shared/agent/local-action-intent.ts";
import { oneLine } from "../../../shared/text/one-line.ts";
import { buildLocalGeneratedContent } from "../local/generated-content-text.ts";
import { DEFAULT_RANK_LIMIT } from "../local/local-action-command.ts";
import { pathRulesFor } from "../local/path-rules.ts";
import { wantsPaperResourceDownload } from "../papers/find-resources.ts";
import { deriveDomainFilters, mergeDomainRules } from "./domain-filters.ts";
import {
  extractDirectoryScanKeyword,
  resolveDirectoryScanOutputPath,
  resolveDirectoryScanTarget,
  resolveResumeSchoolRankingOutputPath,
} from "./folder-scan.ts";
import { classifyImageAttachmentIntent } from "./image-intent.ts";
import {
  cleanWindowsPathTokenSafe,
  extractMentionPathsSafe,
  MENTION,
  normalizeDirectoryPath,
  pathExistsAndIsDirectory,
} from "./prompt-paths.ts";
import { hasExplicitNoNetworkIntent, hasExplicitNoWriteIntent, wantsNetworkSearch } from "./prompt-wishes.ts";
import { canReadAttachmentLocally, canReadPathLocally, type LocalAttachment } from "./readable-files.ts";
import { deriveSearchQueryV2, deriveSupplementalSearchQuery, URL_TOKEN_PATTERN } from "./search-query.ts";
import { anyOf } from "./word-tests.ts";
import { looksLikeFile, resolvePriorContentSaveTarget, resolveWriteTarget } from "./write-target.ts";

export interface LocalActionRequest {
  prompt: string;
  attachments: readonly LocalAttachment[];
  workspacePath: string | null;
  /** The assistant's last answer, for a prompt that asks to save it. */
  previousAnswer?: string | null;
  /** The folder of the thread's last PDF scan, for a ranking that names none. */
  previousScanDirectory?: string | null;
}

interface Request extends LocalActionRequest {
  /** The prompt without polite words, with "<path>" and "<url>" in the place of each path and address. */
  sentence: string;
  /**
   * In prompt order, so that for a transfer the source comes before the destination.
   */
  paths: string[];
  urls: string[];
}

const MAX_REQUEST_LENGTH = 600;
/**
 * A quoted path may hold blanks. An unquoted Unix path needs a second slash, so “/hr-skill” stays
 * in the sentence, where it is recognized as a skill. The lookbehind keeps a match from starting
 * inside a relative path such as docs/a/b.
 */
const ABSOLUTE_PATH = /"(?:\/|[a-z]:\\)[^"]+"|(?<![\w./\\~-])(?:\/[^\s/，。；,;]+\/|[a-z]:\\)[^\s，。；,;]*/i;
/**
 * Joining the sources drops the flags of the parts, so they are given anew. readRequest needs g to
 * replace every reference and not just the first.
 */
const REFERENCE = new RegExp([URL_TOKEN_PATTERN, MENTION, ABSOLUTE_PATH].map(({ source }) => source).join("|"), "gi");

/**
 * These forms are tested on the sentence with its placeholders, and one that ends in $ must fit it
 * whole: “read <path> and summarize it” fails READ and is left to the model.
 */
const READ = /^(read|print|读取|打印) ?<path> ?(的内容)?$/i;
const FETCH = /^(fetch|read|抓取|读取) ?<url> ?(的内容)?$/i;
const FETCH_AND_SEARCH = /^(fetch|read|抓取|读取) ?<url>[ ,，]*(and (then )?search more|并?再?(补充|继续联网)搜索)/i;
/**
 * The operator has to begin a word, with or without a minus. A web search without one doesn't
 * match and goes to the model.
 */
const SITE_SEARCH = /^(search the web for |联网搜索).*(?<!\S)-?site:/i;
const TRANSFER = anyOf(/^(copy|move) <path> (to|into) <path>$/, /^[把将] ?<path> ?(复制|拷贝|移动|移)到 ?<path>$/);
const SAVE_ANSWER = anyOf(
  /^save (the )?(previous|above) (answer|response) (to|as) <path>$/,
  /^[把将](上面|上述|以上|刚才)的?(回答|回复)(保存|另存)[到为] ?<path>$/,
);
const HELLO_WORLD = anyOf(
  /^(write|create) an? (python|javascript|typescript|bash) hello world (script|program) (to|in) <path>$/,
  /^写一个 ?python ?hello ?world ?脚本(保存)?到 ?<path>$/,
);
const ASKS_FOR_THOUGHT =
  /总结|摘要|概括|提炼|分析|比较|翻译|保存|写|summar|analy|compare|explain|translate|save|write/i;
/**
 * A request that is negated or put as a question isn't carried out: “不要下载这篇论文的仓库” contains 下载 but
 * stops here.
 */
const DOUBT = /不要|别|怎么|如何|[吗?？]|\b(not|don't|how|where)\b/i;

export function deriveLocalActionIntent(input: LocalActionRequest): LocalActionIntent | null {
  if (input.prompt.length > MAX_REQUEST_LENGTH) return null;
  const request = readRequest(input);
  // "/name" invokes a skill, whose instructions only the model can follow.
  if (/(^|\s)\/[a-z]/i.test(request.sentence)) return null;
  // The first recognizer with an answer wins, and null hands the request to the next, so the order
  // matters for a prompt that fits two of them.
  for (const recognize of [inspection, read, paper, web, transfer, write, scan]) {
    const intent = recognize(request);
    if (intent) return intent;
  }
  return null;
}

function readRequest(input: LocalActionRequest): Request {
  const paths: string[] = [];
  const urls: string[] = [];
  const marked = input.prompt
    .trim()
    .replace(/[。.!！]+$/, "")
    .replace(REFERENCE, (reference) => {
      if (/^https?:/i.test(reference)) {
        urls.push(reference);
        return "<url>";
      }
      if (reference.startsWith("@")) paths.push(...extractMentionPathsSafe(reference, input.workspacePath));
      else paths.push(cleanWindowsPathTokenSafe(reference.replace(/^"/, "")));
      return "<path>";
    });
  // The forms are anchored at the start, so a leading “please” or 请帮我 would hide the verb from
  // them.
  return { ...input, paths, urls, sentence: oneLine(marked).replace(/^(please |请?帮我|请)/i, "") };
}

function inspection({ prompt, attachments }: Request): LocalActionIntent | null {
  const [image, ...others] = attachments.filter(
    ({ kind, mimeType }) => kind === "image" || /^image\//.test(mimeType ?? ""),
  );
  // There must be exactly one image, since with two the prompt doesn't tell which is meant.
  // Attachments of other kinds don't count.
  if (!image?.path || others.length > 0 || classifyImageAttachmentIntent(prompt, true) !== "metadata") return null;
  return { type: "inspect-image", sourcePath: image.path };
}

function read({ sentence, paths: [path] }: Request): LocalActionIntent | null {
  if (!path || !READ.test(sentence) || !canReadPathLocally(path) || !existsSync(path)) return null;
  return { type: "read-file", sourcePath: path };
}

/** The download itself is offered once the paper has been read. */
function paper({ sentence, paths, attachments }: Request): LocalActionIntent | null {
  const files = [...attachments.filter(canReadAttachmentLocally).map(({ path }) => path), ...paths];
  // The Set counts a PDF once when it is both attached and mentioned by the same path. Two
  // different PDFs leave open which paper is meant and give null; files of other kinds are
  // ignored.
  const [sourcePath, ...others] = new Set(files.filter((path) => /\.pdf$/i.test(path)));
  const asksForDownload = /下载|克隆|拉取|download|clone/i.test(sentence) && wantsPaperResourceDownload(sentence);
  if (!sourcePath || others.length > 0 || !asksForDownload) return null;
  return ASKS_FOR_THOUGHT.test(sentence) || DOUBT.test(sentence) ? null : { type: "read-file", sourcePath };
}

function web({ prompt, sentence, urls: [sourceUrl] }: Request): LocalActionIntent | null {
  // FETCH fits only a sentence that is nothing but the fetch, so it is answered before the tests
  // for a wish to search.
  if (sourceUrl && FETCH.test(sentence)) return { type: "read-web", sourceUrl, webMode: "explicit-url-fetch" };
  // ASKS_FOR_THOUGHT reads the sentence, where an address is just “<url>”, so the word summary
  // inside an address doesn't count.
  if (hasExplicitNoNetworkIntent(prompt) || !wantsNetworkSearch(prompt) || ASKS_FOR_THOUGHT.test(sentence)) return null;

  // The site: operators leave the query and travel on as domain lists: “tide tables
  // site:example.org” searches for “tide tables” with example.org allowed.
  const { normalizedQuery, ...found } = deriveDomainFilters(prompt);
  const domains = {
    allowedDomains: mergeDomainRules(found.allowedDomains),
    blockedDomains: mergeDomainRules(found.blockedDomains),
  };
  if (sourceUrl && FETCH_AND_SEARCH.test(sentence)) {
    const searchQuery = deriveSupplementalSearchQuery(normalizedQuery, sourceUrl);
    return { type: "read-web", sourceUrl, webMode: "search-then-fetch-canonical", searchQuery, ...domains };
  }
  if (!SITE_SEARCH.test(sentence)) return null;
  return { type: "search-web", searchQuery: deriveSearchQueryV2(normalizedQuery), ...domains };
}

function transfer({ sentence, paths: [sourcePath, destination] }: Request): LocalActionIntent | null {
  if (!sourcePath || !destination || !TRANSFER.test(sentence) || !existsSync(sourcePath)) return null;
  // TRANSFER has matched, so the sentence holds nothing but its fixed words and placeholders, and
  // a 移 in a file name can't turn a copy into a move.
  const verb = /^move|移/i.test(sentence) ? "move" : "copy";
  const isFolder = pathExistsAndIsDirectory(sourcePath);
  const type = `${verb}-${isFolder ? "directory" : "file"}` as const;
  // An existing folder takes the source under its own name, so no filename is set. Otherwise the
  // last part of the destination is the new name: ~/c.md gives the folder ~ and the filename c.md.
  if (pathExistsAndIsDirectory(destination)) {
    return { type, sourcePath, destinationDirectory: normalizeDirectoryPath(destination) };
  }
  // A name that doesn't exist and has no ending could be the new name or a new folder.
  if (isFolder || !looksLikeFile(destination)) return null;
  const { dir, base } = pathRulesFor(destination).parse(destination);
  return { type, sourcePath, destinationDirectory: dir, filename: base };
}

function write({ prompt, sentence, paths, workspacePath, previousAnswer }: Request): LocalActionIntent | null {
  const type = "write-file";
  if (HELLO_WORLD.test(sentence)) {
    // The sentence is passed in place of the prompt, so a folder called python has no say in the
    // language. With “bash” in the sentence the name becomes hello.sh.
    const target = resolveWriteTarget(paths, null, workspacePath, sentence, false);
    return target && { type, ...target, content: buildLocalGeneratedContent({ type }, sentence) };
  }
  // An empty previous answer counts as none. The first path must end in md or txt, because the
  // answer is written as the text it is.
  if (!previousAnswer || !SAVE_ANSWER.test(sentence) || !/\.(md|txt)$/i.test(paths[0] ?? "")) return null;
  const named = resolveWriteTarget(paths, null, workspacePath, prompt, false);
  const target = resolvePriorContentSaveTarget(prompt, true, named, workspacePath);
  return target && { type, ...target, content: previousAnswer };
}

function scan(request: Request): LocalActionIntent | null {
  const { prompt, sentence, paths, workspacePath } = request;
  if (!/简历|resumes?\b/i.test(sentence) || /脚本|程序|代码|怎么|如何|script|program|code|how/i.test(sentence))
    return null;
  const attached = request.attachments.find(({ kind }) => kind === "directory")?.path ?? null;
  // With null for the workspace, a request that neither names nor attaches a folder gets null here
  // and not a scan of the whole workspace.
  const named = resolveDirectoryScanTarget(paths, attached, null);

  // Only the ranking may fall back on the folder of the last scan; the keyword scan further down
  // insists on named.
  const ranked = named ?? request.previousScanDirectory;
  const wantsRanking = /(学校|院校|大学).*排名|(school|university) rank/i.test(sentence);
  if (ranked && wantsRanking && /csv|导出|export/i.test(prompt) && !hasExplicitNoWriteIntent(prompt)) {
    // “排名前 50” gives 50. A missing number becomes NaN, and both NaN and 0 are falsy, so they end
    // in DEFAULT_RANK_LIMIT.
    const rankLimit = Number(/(?:前|top)\s*(\d{1,4})/i.exec(sentence)?.[1]) || DEFAULT_RANK_LIMIT;
    const outputPath = resolveResumeSchoolRankingOutputPath(prompt, paths, attached, workspacePath, ranked, rankLimit);
    return { type: "resume-school-ranking", sourcePath: ranked, rankLimit, outputPath };
  }

  // Taken from the sentence and not from the prompt, so a folder called docker isn't mistaken for
  // the keyword.
  const keyword = extractDirectoryScanKeyword(sentence);
  if (!named || !keyword || !/扫描|筛选|\bscan\b/i.test(sentence) || !/pdf/i.test(sentence)) return null;
  const outputPath = resolveDirectoryScanOutputPath(prompt, paths, attached, workspacePath, named, keyword);
  // Spreading null adds nothing, so without a wish for CSV the intent has no outputPath key at
  // all.
  return { type: "scan-pdf-directory", sourcePath: named, searchQuery: keyword, ...(outputPath && { outputPath }) };
}

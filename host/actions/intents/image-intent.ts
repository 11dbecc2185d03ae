// What a prompt wants done with its images. The word tests are loose on purpose: most match inside longer words.
import { withoutPastedMiddle } from "../../core/cut-text.ts";
import { anyOf } from "./word-tests.ts";

export type ImageAttachmentIntent = "none" | "metadata" | "vision" | "edit";

const VISUAL_REFERENCE = /图|照片|画面|参考|视觉|image|picture|photo|screenshot|visual/i;
const VISION_ACTION = anyOf(
  /看|观察|描述|分析|解读|拆解|解释|识别|判断|推断|理解|读懂|说明|介绍|讲讲|告诉我|有什么|是什么|包含|呈现|表达|传达/,
  /提取|提炼|总结|逆向|还原|复述|提示词|关键词|主体|构图|镜头|视角|景别|光线|色彩|材质|风格/,
  /\bocr\b|describe|analy[sz]e|inspect|explain|interpret|understand|break down|reverse engineer|extract|summarize/,
  /caption|what i?s shown|what is in|what does.* (show|depict|convey)/,
  /visual|composition|lighting|style|subject|keyword|prompt/,
);
const FILE_REFERENCE = /文件|代码|文档|脚本|仓库|表格|数据|file|code|document|script|repo|spreadsheet|data/i;
const FILE_OPERATION =
  /复制|拷贝|移动|移到|重命名|删除|删掉|保存到|导出到|copy|move|rename|delete|save\s+to|export\s+to/i;

const CHINESE_ATTRIBUTE = "(尺寸|分辨率|元数据|像素尺寸|像素|格式|文件大小|宽度|高度)";
const ENGLISH_ATTRIBUTE = String.raw`(dimensions?|size|resolution|metadata|pixel\s+format|format|width|height)`;
/**
 * Both patterns are anchored at the start and the end, so one more request spoils the match:
 * “这张图片的尺寸是多少” is metadata, but with “，帮我放大” after it the prompt goes on to the later tests.
 */
const METADATA_QUESTION = anyOf(
  new RegExp(
    String.raw`^((请帮我|帮我|请)\s*)?[只仅]?((查看|检查|读取|告诉我|查询|获取|看一下)\s*)?` +
      String.raw`((这张|这一张|那张|该|这个|这|附件中?的?)?(图片|图像|照片|截图)的?\s*)?` +
      `${CHINESE_ATTRIBUTE}([、，,和及与或]${CHINESE_ATTRIBUTE})*(是?多少|是?什么|有哪些)?$`,
  ),
  new RegExp(
    String.raw`^(please\s+)?((what is|what are|show me|show|inspect|check)\s+)?(the\s+)?((image|picture|photo)\s+)?` +
      String.raw`${ENGLISH_ATTRIBUTE}(\s+and\s+${ENGLISH_ATTRIBUTE})*$`,
  ),
);

/**
 * The groups must not capture, or split would return the separators as clauses.
 */
const CLAUSE_BREAK = /[。！？,，;；\r\n]|并且?|然后|再|\b(?:and\s+then|and|then)\b/i;
const POLITE_LEAD = /^((请帮我|帮我|帮忙|请|只|仅|先)\s*|(please|can you|could you)\s+)+/i;
const OBSERVATION_COMMAND =
  /^(分析|描述|识别|查看|检查|解读|理解|观察|拆解|提取|提炼|总结|(analy[sz]e|describe|inspect|explain|what)\b)/i;
const CREATIVE_ACTION = anyOf(
  /创作|制作|设计|规划|构思|整理|组织|探索|优化|发展成|生成|延展|加入|讲一个|讲述|修改|编辑|改成|转化|转换/,
  /(create|generate|design|plan|produce|make|develop|optimi[sz]e|edit|modify|transform)\b/,
);
/**
 * The verb has to open the clause or follow a lead such as 根据 or 把: “根据这张图生成海报” counts, “描述生成过程”
 * doesn't.
 */
const CREATIVE_COMMAND = new RegExp(`^((为|围绕|以|用|根据|从|结合|将|把|让|保留).*)?(${CREATIVE_ACTION.source})`, "i");

/** Work that takes tools, which the call that only looks at an image doesn't have. */
const WORKSPACE_WORK = anyOf(
  /修复|修正|修好|修一下|修下|改一下|改下|改掉|改好|调整|实现|解决|排查|重构|复刻|更新|运行|执行|安装|部署|保存|写入|写到|写进|写一?个|做一?个|做成/,
  /\b(fix|repair|correct|solve|resolve|debug|implement|build|rebuild|recreate|replicate|refactor|rewrite|write|save)\b/,
  /\b(update|change|adjust|align|apply|match|move|rename|delete|run|install|deploy|commit|search)\b/,
);
/**
 * The lookahead leaves out image endings, so shot.png can still be asked about, while index.html
 * means work on files. An ending starts with a letter, which rules out numbers such as 1.5.
 */
const SOURCE_FILE_NAME = /[\w-]\.(?!(png|jpe?g|gif|webp|bmp|heic|tiff?)\b)[a-z][a-z\d]{1,5}\b/i;

const IMAGE_EDIT = anyOf(
  /转化为|转换[为成]|转为|改图|修图|p图|编辑图片|编辑这张图|改成|改为|换成|替换|去掉|抹掉|移除|删掉|加上|添加|戴|穿上/,
  /涂成|染成|调成|统一改|重绘|重画|重新出图|重新生成|重出|再生成|基于参考图|基于这张图|变成|[改换调]色|[换去]背景|抠图/,
  /edit\s+(this\s+)?(photo|picture)|(edit|modify|change)\s+(this\s+)?image|change\s+the\s+(background|colou?r)/,
  /replace|remove|add|recolor|repaint|(transform|turn)\s(.*\s)?into/,
  /make\s(.*\s)?(blue|red|green|white|black|yellow|orange|purple|pink)/,
);

/**
 * A refusal is cut off at either end because its own words would trip the tests. In
 * “不要编辑图片，描述这张照片” the words 编辑图片 match IMAGE_EDIT, and the answer would be edit instead of vision.
 */
const REFUSAL = "(不要|无需|不用)(生成|修改|编辑)(图片|图像)?";
const LEADING_REFUSAL = new RegExp(String.raw`^${REFUSAL}[，,；;]\s*`);
const TRAILING_REFUSAL = new RegExp(String.raw`[，,；;]\s*${REFUSAL}$`);

/**
 * METADATA_QUESTION ends in $, so a final question mark has to go first. The lookbehind lets a
 * match start only at the first mark of a run, which avoids repeated attempts on a long run inside
 * the text.
 */
const withoutFinalMarks = (prompt: string) =>
  prompt
    .trim()
    .replace(/(?<![。.!！?？])[。.!！?？]+$/, "")
    .trim();

/**
 * A prompt that names files but no image is about the files, even with an image attached. Once an
 * image or 附件 is named, one word from VISION_ACTION is enough. Otherwise an attached image makes
 * the prompt a question about it, unless the prompt is blank, names files or asks for a file
 * operation.
 */
export function wantsAttachmentImageInspect(prompt: string, hasImageAttachment = false): boolean {
  const namesImage = VISUAL_REFERENCE.test(prompt);
  const namesFile = FILE_REFERENCE.test(prompt);
  if (namesFile && !namesImage) return false;
  if (VISION_ACTION.test(prompt) && (namesImage || prompt.includes("附件"))) return true;
  return !namesFile && hasImageAttachment && prompt.trim() !== "" && !FILE_OPERATION.test(prompt);
}

/** True when the whole prompt asks for nothing but an image's size, format or the like. */
export const wantsImageMetadataInspect = (prompt: string): boolean => METADATA_QUESTION.test(withoutFinalMarks(prompt));

export const wantsImageEdit = (prompt: string): boolean => IMAGE_EDIT.test(prompt);

/** "none" when something is to be made or done, "vision" when the prompt opens by asking to look; else null. */
export function classifyImageWorkRequest(prompt: string): "none" | "vision" | null {
  const clauses = prompt
    .split(CLAUSE_BREAK)
    .map((clause) => clause.trim().replace(POLITE_LEAD, ""))
    .filter(Boolean);
  // Creative verbs count in any clause, but the looser edit and work words only in one that
  // doesn't open by looking. “Explain what is wrong, then fix it” splits into two clauses, and
  // “fix it” makes the answer none.
  const makesSomething = (clause: string) =>
    CREATIVE_COMMAND.test(clause) ||
    (!OBSERVATION_COMMAND.test(clause) && (wantsImageEdit(clause) || WORKSPACE_WORK.test(clause)));
  if (clauses.some(makesSomething) || SOURCE_FILE_NAME.test(prompt)) return "none";
  return OBSERVATION_COMMAND.test(clauses[0] ?? "") ? "vision" : null;
}

export function classifyImageAttachmentIntent(wholePrompt: string, hasImageAttachment = false): ImageAttachmentIntent {
  const prompt = withoutPastedMiddle(wholePrompt);
  const request = withoutFinalMarks(prompt).replace(LEADING_REFUSAL, "").replace(TRAILING_REFUSAL, "");
  if (wantsImageMetadataInspect(request)) return "metadata";
  // Has to come before the looking tests: “/wecom-doc 把这张图发送到企业微信” names an image and would
  // otherwise end as vision.
  if (sendsFileToWecom(prompt)) return "none";

  const work = classifyImageWorkRequest(request);
  const inspects = wantsAttachmentImageInspect(request, hasImageAttachment);
  // Must stay ahead of the edit test, whose words match inside longer ones: “describe the address
  // in this photo” contains add and would come out as edit.
  if (work === "vision" && inspects) return "vision";
  if (wantsImageEdit(request)) return "edit";
  // Edits have returned by now, so "none" here stands for other work and rules out vision, while
  // null leaves the decision to inspects.
  return work !== "none" && inspects ? "vision" : "none";
}

/** The skill's own name contains "wecom", so the token alone says where the file goes. */
const sendsFileToWecom = (prompt: string) =>
  /(^|\s)\/wecom-doc(\s|$)/i.test(prompt) && /发送|发到|上传|传到|send|upload/i.test(prompt);

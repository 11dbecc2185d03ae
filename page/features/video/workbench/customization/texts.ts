/*
 * Holds the two-language wording of the customization view and turns codes and schema labels into
 * words for the user. The table goes to `defineTexts`, and the `t` it returns is what the text
 * input and the content check in this folder call with a key. `tokenKindLabel` also goes through
 * `t`, whereas `schemaLabel` has a word map of its own and asks for the current language at each
 * call. The tables are filled once at load and not changed afterwards.
 */
import { currentLanguage, defineTexts } from "../../../../texts/texts.ts";

/**
 * Some keys are more than names. `contentProblem` passes validation codes such as "text_too_long"
 * straight to `t`, so those keys must stay equal to the codes, with `invalidContent` for the rest.
 * Words in braces are filled in by the caller, and both languages of an entry must keep the same
 * ones.
 */
export const t = defineTexts({
  shotPreview: { "zh-CN": "镜头预览", "en-US": "Shot preview" },
  adjust: { "zh-CN": "调整内容", "en-US": "Adjust the content" },
  sampleShown: {
    "zh-CN": "预览展示的是样片，你的内容会在生成时替换进去。",
    "en-US": "The preview shows the sample. Your content goes in when the video is made.",
  },
  sample: { "zh-CN": "样例", "en-US": "Sample" },
  samplesRemain: {
    "zh-CN": "还有样例文字：{samples}。要原样放进视频吗？",
    "en-US": "Still sample text: {samples}. Put it into the video as it is?",
  },
  moreSamples: { "zh-CN": "等 {count} 处", "en-US": "and {count} more" },
  replaceSamples: { "zh-CN": "去修改", "en-US": "Change it" },
  keepSamples: { "zh-CN": "照样生成", "en-US": "Make it anyway" },
  lastClip: {
    "zh-CN": "这是此任务上一支视频的内容，改好即可再次生成。",
    "en-US": "This is what the task's last video was made of. Change it and make the video again.",
  },
  fixed: { "zh-CN": "按原样片生成", "en-US": "Made like the sample" },
  fixedDetail: { "zh-CN": "这个镜头没有可替换的文字或 Logo。", "en-US": "This shot has no text or logo to replace." },
  insufficient: { "zh-CN": "暂无可调整内容", "en-US": "Nothing to adjust yet" },
  insufficientDetail: {
    "zh-CN": "这个变体尚未核验出安全的内容位置，将按原样片生成。",
    "en-US": "No safe place for content is verified in this variant, so it is made like the sample.",
  },
  duration: {
    "zh-CN": "时长 {seconds} 秒 · 1920 × 1080 · {fps} 帧/秒 · 无声",
    "en-US": "{seconds} s · 1920 × 1080 · {fps} fps · silent",
  },
  templatePicture: { "zh-CN": "使用模板素材", "en-US": "Template picture" },
  replace: { "zh-CN": "替换", "en-US": "Replace" },
  remove: { "zh-CN": "移除{name}", "en-US": "Remove {name}" },
  addItem: { "zh-CN": "添加一项", "en-US": "Add an item" },
  itemLimit: { "zh-CN": "每项最多 {count} 个字", "en-US": "At most {count} characters each" },
  shorten: { "zh-CN": "AI 精简", "en-US": "Shorten with AI" },
  shortening: { "zh-CN": "正在精简…", "en-US": "Shortening…" },
  useSuggestion: { "zh-CN": "采用建议", "en-US": "Use these" },
  dropSuggestion: { "zh-CN": "不采用", "en-US": "Keep mine" },
  nameOf: { "zh-CN": "{name}名称", "en-US": "{name} name" },
  valueOf: { "zh-CN": "{name}数值", "en-US": "{name} value" },
  kindOf: { "zh-CN": "{name}类型", "en-US": "{name} kind" },
  contentOf: { "zh-CN": "{name}内容", "en-US": "{name} content" },
  plain: { "zh-CN": "文本", "en-US": "Text" },
  line: { "zh-CN": "换行", "en-US": "New line" },
  keyword: { "zh-CN": "关键字", "en-US": "Keyword" },
  function: { "zh-CN": "函数", "en-US": "Function" },
  string: { "zh-CN": "字符串", "en-US": "String" },
  missing_required: { "zh-CN": "还有必填内容没有填写。", "en-US": "A required field is empty." },
  text_too_long: { "zh-CN": "有文字超出了长度限制。", "en-US": "A text is too long." },
  too_few_items: { "zh-CN": "列表的项数太少。", "en-US": "The list has too few items." },
  too_many_items: { "zh-CN": "列表的项数太多。", "en-US": "The list has too many items." },
  invalid_number: { "zh-CN": "有数值超出了范围。", "en-US": "A number is out of range." },
  invalidContent: {
    "zh-CN": "有内容不符合模板要求，请修改或恢复默认。",
    "en-US": "Something doesn't fit the template. Change it, or reset.",
  },
  noAddress: { "zh-CN": "请去掉网址前的 https://", "en-US": "Leave out the https:// before the address" },
  noPath: {
    "zh-CN": "请去掉文字里的路径，或开头的 /",
    "en-US": "Leave out the path, or the / at the start of the text",
  },
  contextChanged: {
    "zh-CN": "任务内容有变化，请确认所选镜头仍然合适。",
    "en-US": "The task has changed. Check that this shot still fits.",
  },
  keepStyle: { "zh-CN": "仍用此镜头", "en-US": "Keep this shot" },
  otherStyle: { "zh-CN": "重选镜头", "en-US": "Choose another shot" },
  retry: { "zh-CN": "重试", "en-US": "Try again" },
  generate: { "zh-CN": "生成视频", "en-US": "Make the video" },
});

/**
 * Token kinds that have an entry of the same name in the table above. `as const` keeps them
 * literal, so `find` yields a table key and not just a string.
 */
const namedKinds = ["line", "keyword", "function", "string"] as const;

/**
 * The kind may be any string, so it is looked up before it is used as a key: "keyword" gives
 * "Keyword" in English, and a kind outside the list gives the label of `plain`, "Text".
 */
export const tokenKindLabel = (kind: string): string => t(namedKinds.find((named) => named === kind) ?? "plain");

/**
 * Keys are whole first words, without the number: `schemaLabel` swaps the leading run of non-space
 * characters, so "标题 2" becomes "Title 2". A word that has no entry here stays as it is.
 */
const englishLabels = new Map(
  Object.entries({
    标题: "Title",
    副标题: "Subtitle",
    文案列表: "Texts",
    条目: "Entry",
    说明: "Detail",
    数据: "Data",
    代码: "Code",
    片段: "Piece",
    图片: "Picture",
    截图: "Screenshot",
    强调色: "Accent color",
  }),
);

/** A schema's labels are Chinese words, some followed by a number. */
export const schemaLabel = (label: string): string =>
  currentLanguage() === "en-US" ? label.replace(/^\S+/, (word) => englishLabels.get(word) ?? word) : label;

/*
 * Covers motions in which text is typed, streamed or filtered, from terminals and code to chat and
 * search. The family data is fixed, and `cards` returns grouped styles whose content is a script:
 * the title is usually the command, question or query, and the items are what comes back. None of
 * that script is executed, so the outputs must be written out by hand to fit the input.
 */
import { bilingual, type MotionFamily, style } from "../../family.ts";

/**
 * The 150 frames leave time for an input and its answer, 5 seconds at 30 frames per second. Longer
 * sample scripts have to share that same time.
 */
export const typing: MotionFamily = {
  id: "typing",
  name: bilingual("输入与代码", "Typing and code"),
  fit: bilingual("适合开发者工具、AI 对话和搜索演示", "For developer tools, AI chats and search"),
  limitation: bilingual("文字是预先写好的，不会真的执行", "The text is scripted; nothing really runs"),
  role: "explain",
  energy: "calm",
  tempo: "steady",
  durationInFrames: 150,
  intent: "demo developer ai chat search tutorial 演示 开发 对话 搜索 教程 智能 助手",
  subject: "code terminal prompt text 代码 终端 命令 输入",
  character: "technical focused minimal 技术 极客 简洁",
  risks: "photo celebration 照片 庆祝",
  // The `tokens` pairs put a kind before its text and carry their own spaces: "const ", "film = ",
  // "await " and "render" join to `const film = await render`. Trimming a token would glue words
  // together. `error-retype` relies on order: the title "做视频" is the stem, the first item "太麻烦" is
  // struck out and the second, "很简单", replaces it. `dialogue-duet` needs no title, as its 4 items
  // alternate between the two speakers.
  cards: () => [
    [
      style(
        "terminal-typewriter",
        "forest",
        "终端打字",
        ["命令逐字敲出，结果逐行返回", "A command is typed and its output follows"],
        { title: "npm run launch", items: ["构建完成，用时 1.2 秒", "128 项测试通过", "已发布到全球节点"] },
      ),
      style(
        "terminal-3d",
        "plum",
        "立体终端",
        ["悬浮的终端一边转动一边输出", "A floating terminal turns while it prints"],
        { title: "deploy --prod", items: ["打包资源", "上传 42 个文件", "上线成功"] },
      ),
    ],
    [
      style("typing-code-block", "lilac", "代码书写", ["带高亮的代码一段段写出", "Highlighted code writes itself"], {
        title: "hello.ts",
        tokens: [
          ["keyword", "const "],
          ["plain", "film = "],
          ["keyword", "await "],
          ["function", "render"],
          ["plain", "({"],
          ["line", "  title: "],
          ["string", "'你好，世界'"],
          ["line", "});"],
        ],
      }),
    ],
    [
      style(
        "ai-stream-response",
        "snow",
        "AI 流式回答",
        ["提问之后，回答一行行涌出", "An answer streams in below the question"],
        { title: "帮我规划一次发布", items: ["先用一句话讲清价值", "再准备三十秒的演示", "周四上午十点上线"] },
      ),
      style("dialogue-duet", "mint", "双人对话", ["左右气泡一问一答", "Bubbles trade lines left and right"], {
        items: ["方案什么时候能好？", "已经发给你了", "这么快！", "还顺手做了视频"],
      }),
    ],
    [
      style(
        "command-palette-summon",
        "night",
        "命令面板",
        ["面板弹出，高亮在命令间移动", "A palette opens and the highlight moves down"],
        { title: "新建", items: ["新建项目", "新建文档", "新建看板"] },
      ),
      style(
        "type-and-filter",
        "blush",
        "边输边筛",
        ["随着输入，无关的结果退场", "Results drop away as the query is typed"],
        { title: "日落 海边", pictures: 3 },
      ),
    ],
    [
      style(
        "document-typewriter-reveal",
        "paper",
        "文稿打字",
        ["稿纸上逐字打出标题和正文", "A page is typed out line by line"],
        {
          title: "致每一位创作者",
          items: ["我们相信，好的工具应当安静。", "它退到身后，让作品走到台前。", "今天，我们把它交给你。"],
        },
      ),
    ],
    [
      style(
        "error-retype",
        "sun",
        "删掉重写",
        ["写错的词被划掉，换成对的", "The wrong word is struck out and retyped"],
        { title: "做视频", items: ["太麻烦", "很简单"] },
      ),
    ],
    [
      style(
        "glass-pill-dictation-typing",
        "cobalt",
        "玻璃语音条",
        ["语音在玻璃胶囊里变成文字", "Speech turns into text in a glass pill"],
        { title: "明早九点提醒我开会" },
      ),
    ],
    [
      style(
        "assemble-then-type-flyin",
        "ember",
        "拼装后输入",
        ["输入框的部件飞来拼好，随即开始打字", "A prompt box assembles, then starts typing"],
        { title: "做一支新品预告片", items: ["图片", "风格", "配色"] },
      ),
    ],
  ],
};

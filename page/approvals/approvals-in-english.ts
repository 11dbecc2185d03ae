// The host words some approvals in Chinese: its own words in English, around the names and texts that it quotes.

type Wording = readonly [chinese: RegExp, english: string];

/**
 * A pattern that ends in $ must match the whole title and replaces all of it. One that ends in a
 * colon replaces only the prefix, so the quoted rest stays as it came: 新建飞书文档：周报 becomes "New
 * Feishu document: 周报".
 */
const titles: readonly Wording[] = [
  [/^安装并继续$/, "Install and continue"],
  [/^下载论文资源$/, "Download the paper's resources"],
  [/^确认 Deck 大纲$/, "Confirm the deck's outline"],
  [/^确认视觉风格$/, "Confirm the visual style"],
  [/^选择 PPT Corvanta 交付方式$/, "Choose how PPT Corvanta delivers"],
  [/^授权 Website Cloner 目标站取证$/, "Let Website Cloner capture the site"],
  [/^安装依赖并构建验证$/, "Install the dependencies and test the build"],
  [/^生成 (.+) 项目$/, "Generate the $1 project"],
  [/^新建飞书文档：/, "New Feishu document: "],
  [/^写入我的资料库：/, "Write to your knowledge base: "],
  [/^记入我的知识库：/, "Remember: "],
  [/^更新最近决定：/, "Add to your recent decisions: "],
  [/^更新工作偏好：/, "Add to how you like to work: "],
  [/^更新回答偏好：/, "Add to how you like to be answered: "],
  [/^保存 AgentRun 记录：/, "Save the record of this run: "],
];

/**
 * These match a whole label only; a label with anything before or after the known words stays in
 * Chinese.
 */
const policies: readonly Wording[] = [
  [/^本地项目生成授权$/, "Local project generation"],
  [/^本地构建验证授权$/, "Local build"],
  [/^目标站公开取证与 Specs 生成授权$/, "Capture of a public site"],
];

/** Quotes a whole document, whose lines are nobody's to translate. */
const feishuDocument: Wording = [
  /^目标：飞书个人文档库。批准后创建新文档，不修改已有文档。\n\n标题：(.*)\n\n正文：\n/,
  "Goes to your personal Feishu documents as a new document; no other document changes.\n\nTitle: $1\n\nText:\n",
];

/**
 * Tried in order against a single line, and the first match wins, so a specific pattern has to
 * stand before a general one. If the bare 目标站： came before 目标站：（请求里没有网址）, a request without an
 * address would read "Site: （请求里没有网址）". The same holds for the two 目标工作区 patterns and the two that
 * begin with 预计生成. None of the English texts may contain a line break, since each stands for one
 * line.
 */
const detailLines: readonly Wording[] = [
  [/^为当前任务准备以下个人技能：$/, "This task needs these skills:"],
  [/^(- .+)，同时启用$/, "$1, which is also enabled"],
  [/^安装和加载完成后自动继续。$/, "The task goes on by itself once they are installed."],

  [
    /^批准后将在 (.+) 准备论文资源：如果本机可用 git，会克隆 (\d+) 个 GitHub 仓库，并按本次任务要求在 resources\.md 记录 (\d+) 个额外资源链接。$/,
    "Prepares the paper's resources in $1. GitHub repositories cloned, if git is available: $2. Further links noted in resources.md: $3.",
  ],
  [/^批准后将创建我的知识库条目：(.+)。$/, "Adds to your knowledge base: $1."],
  [/^批准后将更新我的知识库条目：(.+)。$/, "Updates in your knowledge base: $1."],
  [
    /^请审阅并可直接修改大纲。批准后将自动进入视觉风格锁定阶段。$/,
    "Review the outline, and change it if you like. The visual style comes next.",
  ],
  [
    /^请审阅并可直接修改视觉风格。批准后将选择可编辑 HTML Deck 或生图交付方式。$/,
    "Review the visual style, and change it if you like. Next you choose between an editable HTML deck and images.",
  ],
  [
    /^请选择下一步交付路径。选择后会直接继续：HTML Deck 可编辑，生图路线视觉效果更强。也可以继续讨论或退出制作。$/,
    "Choose how to go on: an HTML deck can be edited, images look stronger. You can also discuss it further, or leave.",
  ],

  [/^目标站：（请求里没有网址）$/, "Site: none (the request has no address)"],
  [/^目标站：/, "Site: "],
  [
    /^批准后会用不带登录信息的隐藏浏览器，以桌面、平板和手机三种尺寸打开这个页面，截图，并下载它的图片和字体。$/,
    "Opens the page in a hidden browser without your logins, at the sizes of a desktop, a tablet and a phone, takes screenshots, and downloads its images and fonts.",
  ],
  [
    /^这一步不改动工作区；看过截图后，生成项目还会再问你一次。$/,
    "This leaves the workspace as it is. You are asked again before the project is generated.",
  ],
  [/^随项目写入的取证文档：/, "Documents written with the project: "],

  [
    /^批准后将生成并写入一个能在浏览器里试玩的 Node\/React\/Vite 项目。$/,
    "Generates and writes a Node/React/Vite project that you can play in the browser.",
  ],
  [/^目标工作区：（尚未选择）$/, "Workspace: none chosen yet"],
  [/^目标工作区：/, "Workspace: "],
  [/^共 (\d+) 个文件：/, "Files ($1): "],
  [
    /^如果要替换已有的文件，或写到工作区之外，会先列出它们再问你一次。$/,
    "You are asked again, with a list, before existing files are replaced or anything is written outside the workspace.",
  ],
  [/^将写入 (\d+) 个文件 到：$/, "Files to write: $1. They go into:"],
  [
    /^将生成 (\d+) 个项目文件，本次将写入 (\d+) 个缺失文件 到：$/,
    "Files of the project: $1. Missing ones to write now: $2. They go into:",
  ],
  [/^下面列出核心文件：(.+) 等$/, "Main files: $1 and others"],

  [
    /^批准后将基于已完成的目标站取证，在当前目录下创建一个 (.+) 项目。$/,
    "Creates a project in the current folder from what was captured of the site: $1.",
  ],
  [
    /^取证摘要：证据包包含 (\d+) 张截图 \/ (\d+) 个已缓存小素材 \/ 记录 (\d+) 个远程资产 URL。$/,
    "Captured: screenshots $1, downloaded assets $2, addresses of remote assets $3.",
  ],
  [
    /^预览区展示 (\d+) 项代表性截图\/素材，完整证据会写入项目。$/,
    "Shown in the preview: $1. Everything is written into the project.",
  ],
  [
    /^预计生成 (\d+) 个项目文件。核心文件：(.+) 等（另 (\d+) 个文件，完整清单会在交付物列表和高级信息中展示）$/,
    "Expected files: $1. Main files: $2, and $3 more, all listed among the deliverables.",
  ],
  [/^预计生成 (\d+) 个项目文件。核心文件：/, "Expected files: $1. Main files: "],
  [/^构建产物：out\/，可直接用于 Cloudflare Pages 发布。$/, "The build goes to out/, ready for Cloudflare Pages."],
  [
    /^代码生成、(?:分段)?源码滚动和本地写入会在批准后开始；本次授权覆盖.+$/,
    "Code is generated and written once you approve. This also covers files of the project that are missing afterwards.",
  ],

  [/^将在 (.+) 内依次执行：$/, "Runs in $1, one after the other:"],
  [
    /^1\. npm install（安装依赖，将在项目目录产生 node_modules）$/,
    "1. npm install (installs the dependencies into node_modules)",
  ],
  [/^2\. npm run build（构建 Next static export，产出 out\/）$/, "2. npm run build (builds the static site into out/)"],
  [
    /^构建通过后 (.+) 才视为可发布。跳过则项目保持"已写入未验证"状态。$/,
    "$1 can be published only once the build succeeds. If you skip this, the project stays written but untested.",
  ],
];

/**
 * Text that no pattern matches comes back unchanged, so a new wording of the host shows up in
 * Chinese instead of getting lost.
 */
function reworded(text: string, wordings: readonly Wording[]): string {
  const wording = wordings.find(([chinese]) => chinese.test(text));
  // The pair is spread into replace(), which fills $1, $2 and so on in the English from the groups
  // of the pattern. Captured text is inserted literally, so a project name that contains "$1" is
  // not expanded a second time.
  return wording ? text.replace(...wording) : text;
}

export const approvalTitleInEnglish = (title: string): string => reworded(title, titles);

export const approvalPolicyInEnglish = (label: string): string => reworded(label, policies);

/**
 * Splits at line breaks, rewords each line by itself and joins them again, so the number and order
 * of lines stay the same.
 */
export function approvalDetailInEnglish(detail: string): string {
  // Has to come before the split: line by line, a sentence in the document's body that happens to
  // read like the host's would be translated. The pattern ends where the body begins, so the
  // replacement changes only the head.
  if (feishuDocument[0].test(detail)) return detail.replace(...feishuDocument);
  const lines = detail.split("\n");
  // Tests the English beginnings of lines that list files. Elsewhere 、 may be part of something
  // quoted, such as the path after "Workspace: ", and is left alone.
  const listed = /^(?:Files|Main files|Expected files|Documents)\b/;
  // The order of the two passes matters, since the second recognizes lines by their English words.
  // 共 2 个文件：a.ts、b.ts first becomes "Files (2): a.ts、b.ts" and then "Files (2): a.ts, b.ts".
  return lines
    .map((line) => reworded(line, detailLines))
    .map((line) => (listed.test(line) ? line.replaceAll("、", ", ") : line))
    .join("\n");
}

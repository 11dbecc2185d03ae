// The words with which a generated project is put before the user, and sent back to the model.
import type { GeneratedFile } from "../../../shared/agent/pending-intent.ts";
import { type FileHandlingPlan, filesOfPlan } from "../../actions/generated-content.ts";

/**
 * Counts for the one-line evidence summary. An undefined gallery count leaves its sentence out,
 * while a count of 0 is still shown.
 */
export interface WebsiteClonerEvidenceSummary {
  screenshotCount: number;
  previewAssetCount: number;
  recordedAssetCount: number;
  galleryPreviewItemCount?: number;
}

/**
 * Core files to name first, in this order. They are matched against the required list, so one that
 * isn't required is never promised to the user.
 */
const websiteCoreFiles = [
  "TARGET_SNAPSHOT.json",
  "DESIGN_TOKENS.md",
  "ASSET_MANIFEST.json",
  "package.json",
  "next.config.mjs",
  "src/app/page.tsx",
  "src/app/globals.css",
  "src/components/Header.tsx",
  "src/components/HeroSection.tsx",
  "src/components/PlansSection.tsx",
  "src/components/DownloadSection.tsx",
  "SOURCE_NOTES.md",
];

/** The preferred files that are required, whatever the limit; then the other required ones up to it. */
export function compactFileListForApproval(
  required: readonly string[],
  preferred: readonly string[] = [],
  visibleLimit = 10,
): string {
  // Two spellings of one path must meet: "SRC\c" and "src/c" both give the key "src/c".
  const keyOf = (path: string) => path.replaceAll("\\", "/").toLowerCase();
  const requiredKeys = new Set(required.map(keyOf));
  // A map keeps insertion order, so preferred files lead the list, in the preferred spelling.
  const visible = new Map(preferred.filter((path) => requiredKeys.has(keyOf(path))).map((path) => [keyOf(path), path]));
  for (const path of required) {
    if (visible.size < visibleLimit && !visible.has(keyOf(path))) visible.set(keyOf(path), path);
  }
  const list = [...visible.values()].join("、");
  // With 30 required files, 12 of them visible, the text ends by counting 18 more.
  const hidden = required.length - visible.size;
  return hidden > 0 ? `${list} 等（另 ${hidden} 个文件，完整清单会在交付物列表和高级信息中展示）` : list;
}

/**
 * The project label alone picks the wording: one that contains "website cloner", in any letter
 * case, gets the static export text, and others the Node/Vite/React text. Evidence is used only in
 * the first case.
 */
export function buildNodeProjectPreapprovalDetail(
  workspacePath: string | null,
  projectLabel: string,
  expectedFileCount: number,
  requiredFiles: readonly string[],
  evidence?: WebsiteClonerEvidenceSummary | null,
): string {
  const opening = (stack: string) => [
    `批准后将基于已完成的目标站取证，在当前目录下创建一个 ${projectLabel} ${stack} 项目。`,
    `目标工作区：${workspacePath || "the selected workspace"}`,
  ];
  const expected = `预计生成 ${expectedFileCount} 个项目文件。核心文件：`;
  if (!/website cloner/i.test(projectLabel)) {
    return [
      ...opening("Node/Vite/React"),
      "",
      expected + compactFileListForApproval(requiredFiles),
      "代码生成、源码滚动和本地写入会在批准后开始；本次授权覆盖这个项目目录内的缺失文件补齐。",
    ].join("\n");
  }
  // The limit of 12 equals the number of core files, so when all of them are required, no other
  // file is named.
  return [
    ...opening("Next static export / Next.js static export"),
    ...(evidence ? evidenceLines(evidence) : []),
    "",
    expected + compactFileListForApproval(requiredFiles, websiteCoreFiles, 12),
    "构建产物：out/，可直接用于 Cloudflare Pages 发布。",
    "代码生成、分段源码滚动和本地写入会在批准后开始；本次授权覆盖 evidence seed、Next foundation、section components、public assets 与缺失文件补齐。",
  ].join("\n");
}

function evidenceLines(evidence: WebsiteClonerEvidenceSummary): string[] {
  const { screenshotCount, previewAssetCount, recordedAssetCount, galleryPreviewItemCount: previewed } = evidence;
  return [
    `取证摘要：证据包包含 ${screenshotCount} 张截图 / ${previewAssetCount} 个已缓存小素材 / 记录 ${recordedAssetCount} 个远程资产 URL。`,
    ...(previewed === undefined ? [] : [`预览区展示 ${previewed} 项代表性截图/素材，完整证据会写入项目。`]),
  ];
}

/**
 * Copies only the listed fields of each planned file. `editedFrom` is left out altogether when it
 * is empty, so that no undefined key appears in the result.
 */
export function gameLiveDemoFilesFromWritePlan(plan: FileHandlingPlan | null): GeneratedFile[] {
  return filesOfPlan(plan).map(({ destinationDirectory, filename, content, contentKind, editedFrom }) => ({
    destinationDirectory,
    filename,
    content,
    contentKind,
    ...(editedFrom && { editedFrom }),
  }));
}

/**
 * The prompt names only the files still to come and forbids inspection and commands, which leaves
 * the model nothing to do but write. An empty list would still yield the full request, with no
 * file named.
 */
export function buildInitialGameLiveDemoFilePrompt(
  projectDirectory: string,
  remainingFiles: readonly string[],
): string {
  return [
    "Game Live Demo delivery correction:",
    `Project directory: ${projectDirectory}`,
    `Remaining required files: ${remainingFiles.join(", ")}`,
    "",
    "Do not inspect local directories, list files, run shell commands, or ask for command approval.",
    "Create the playable demo deliverable now by calling write_file for every remaining required project file.",
    "Return tool calls only.",
  ].join("\n");
}

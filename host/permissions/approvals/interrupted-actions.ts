// An approved action may have ended, or not begun, when the last run was killed. The thread says so, and what to do.
import { hash } from "node:crypto";
import { readFileSync } from "node:fs";
import { z } from "zod";
import { ApprovalKind, type ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import { textReader } from "../../../shared/text/texts.ts";
import { createMessage } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { changeThread } from "./thread-updates.ts";

/** What is stored of an approved action until its outcome is. */
export const ActionUnderWay = z.object({
  approvalId: z.string(),
  kind: ApprovalKind,
  /** The command, the files or else the approval's title. */
  action: z.string(),
  submissionId: z.string().nullable(),
  /** Of a write to the knowledge base, each as it was before. */
  articles: z.array(z.object({ articleId: z.string(), baseDigest: z.string().optional() })),
});
export type ActionUnderWay = z.infer<typeof ActionUnderWay>;

export function actionUnderWay(approval: ApprovalRequest): ActionUnderWay {
  const { id: approvalId, kind, title, submissionId = null, knowledgeBase: write } = approval;
  const files = approval.filePermission?.operations.flatMap(({ targets }) => targets.map(({ path }) => path));
  const articles = write?.batch?.length ? write.batch : write ? [write] : [];
  return {
    approvalId,
    kind,
    action: approval.commandPermission?.command || files?.join(", ") || title,
    submissionId,
    articles: articles.map(({ articleId, baseDigest }) => ({ articleId, baseDigest })),
  };
}

const texts = {
  title: { "zh-CN": "操作中断，结果未知", "en-US": "Interrupted: the outcome isn't known" },
  approved: {
    "zh-CN": "你批准了这个操作，但 Corvanta 在它完成之前退出了：{action}",
    "en-US": "You approved this, but Corvanta ended before it was done: {action}",
  },
  resume: {
    "zh-CN": "点击“继续执行”，助手会先检查已有的结果，再接着做。",
    "en-US": "Resume the task: the agent first looks at what is there, then goes on.",
  },
} satisfies Record<string, Record<Language, string>>;

type Advice = Readonly<Record<"there" | "wayOn", Readonly<Record<Language, string>>>>;

const project: Advice = {
  there: { "zh-CN": "项目文件可能只生成了一部分。", "en-US": "The project's files may be there only in part." },
  wayOn: { "zh-CN": "请重新提交这个任务。", "en-US": "Ask for the project once more." },
};

/** What may be there, and the way on where no turn can be resumed. The other kinds wait again or tell it themselves. */
const advice: Partial<Record<ApprovalKind | "video_render", Advice>> = {
  video_render: {
    there: { "zh-CN": "没有生成视频。", "en-US": "There is no video yet." },
    wayOn: {
      "zh-CN": "请在这个对话里再次打开 Zede Razezu，确认后重新生成。",
      "en-US": "Open Zede Razezu in this chat once more, and generate it again.",
    },
  },
  command: {
    there: {
      "zh-CN": "命令可能没有运行，也可能只运行了一部分。",
      "en-US": "The command may not have run, or only in part.",
    },
    wayOn: { "zh-CN": "请检查文件夹，再决定是否重新运行。", "en-US": "Check the folder before you run it again." },
  },
  file_access: {
    there: {
      "zh-CN": "文件可能没有改动，也可能只改了一部分。",
      "en-US": "The files may be unchanged, or changed only in part.",
    },
    wayOn: { "zh-CN": "请查看这些文件，再重新提交。", "en-US": "Look at the files, then ask again." },
  },
  commit: {
    there: { "zh-CN": "提交可能已经完成。", "en-US": "The commit may be there already." },
    wayOn: {
      "zh-CN": "请先查看最近的提交记录，没有时再提交一次。",
      "en-US": "Look at the latest commits, and commit again if it is missing.",
    },
  },
  kb_write: {
    there: {
      "zh-CN": "共 {total} 篇，知识库里已写入 {written} 篇。",
      "en-US": "{written} of its {total} articles are written.",
    },
    wayOn: {
      "zh-CN": "缺少的可以在知识库面板里再入库一次。",
      "en-US": "Those that are missing can be added once more in the knowledge panel.",
    },
  },
  image_gen: {
    there: {
      "zh-CN": "图片可能已经生成并扣费，但没有保存下来。",
      "en-US": "The pictures may have been made and paid for, but they aren't here.",
    },
    wayOn: {
      "zh-CN": "请先查看账单，再决定是否重新生成。",
      "en-US": "Look at your balance before you ask for them again.",
    },
  },
  skill_install: {
    there: { "zh-CN": "技能可能没有装好。", "en-US": "The skill may not be installed." },
    wayOn: {
      "zh-CN": "请在技能列表里查看，缺少时重新安装。",
      "en-US": "Look at the list of skills, and install it again if it is missing.",
    },
  },
  wecom_read_grant: {
    there: { "zh-CN": "没有改动任何内容。", "en-US": "Nothing was changed." },
    wayOn: { "zh-CN": "请重新提交这个任务。", "en-US": "Ask once more." },
  },
  wecom_operation: {
    there: { "zh-CN": "企业微信可能已经执行了它。", "en-US": "WeCom may have carried it out." },
    wayOn: { "zh-CN": "请先到企业微信核对，不要重复提交。", "en-US": "Check in WeCom before you ask again." },
  },
  feishu_doc_create: {
    there: { "zh-CN": "飞书文档可能已经创建。", "en-US": "The Feishu document may exist already." },
    wayOn: { "zh-CN": "请先到飞书核对，不要重复创建。", "en-US": "Check in Feishu before you create it again." },
  },
  website_cloner_evidence: {
    there: {
      "zh-CN": "网站没有采集完，还没有写入项目。",
      "en-US": "The site wasn't captured whole, and no project was written.",
    },
    wayOn: { "zh-CN": "请重新提交这个任务。", "en-US": "Ask for the site once more." },
  },
  node_project: project,
  game_live_demo: project,
};

/** What the user confirmed can't be rendered twice, so its turn has nothing to resume. */
export const tellInterruptedRender = (host: CorvantaBackendHost, sessionId: string): void =>
  tell(host, sessionId, host.preferences.language === "zh-CN" ? "视频渲染" : "Render video", advice.video_render!);

function tell(
  host: CorvantaBackendHost,
  sessionId: string,
  action: string,
  known: Advice,
  { isResumable = false, written = 0, total = 0 } = {},
): void {
  const t = textReader({ ...texts, ...known }, () => host.preferences.language);
  const advised = [t("there", { written, total }), t(isResumable ? "resume" : "wayOn")];
  const said = t("approved", { action: `\`${action}\`` });
  const content = `${said}\n\n${advised.join(host.preferences.language === "zh-CN" ? "" : " ")}`;
  changeThread(host, sessionId, { summary: t("title") }, createMessage("system", t("title"), content));
}

function hasChanged(host: CorvantaBackendHost, { articleId, baseDigest }: ActionUnderWay["articles"][number]): boolean {
  try {
    return hash("sha256", readFileSync(host.knowledgeBase.pathForArticle(articleId))) !== baseDigest;
  } catch {
    // It is missing, or another program holds it. Neither may keep the host from starting.
    return false;
  }
}

/** Each tells what became of it. They are missing where the workbench's document was damaged too. */
function hasPicturesOfTurn(host: CorvantaBackendHost, sessionId: string): boolean {
  const messages = host.sessions.get(sessionId)?.messages ?? [];
  const turn = messages.slice(messages.findLastIndex(({ role }) => role === "user") + 1);
  return turn.some(({ blocks }) => blocks?.some(({ kind }) => kind === "image_gallery"));
}

/** Once, at a start. */
export function tellInterruptedActions(host: CorvantaBackendHost): void {
  for (const [sessionId, underWay] of host.actionsUnderWay) {
    const { kind, submissionId, articles } = underWay;
    const known = kind === "image_gen" && hasPicturesOfTurn(host, sessionId) ? undefined : advice[kind];
    const item = submissionId ? host.getSessionInbox(sessionId).get(submissionId) : undefined;
    const isResumable = item?.status === "paused";
    // A turn that has ended knew the outcome.
    if (!known || (item && !isResumable)) continue;
    const written = articles.filter((article) => hasChanged(host, article)).length;
    tell(host, sessionId, underWay.action, known, { isResumable, written, total: articles.length });
  }
  if (host.actionsUnderWay.size === 0) return;
  host.actionsUnderWay.clear();
  host.schedulePersist();
}

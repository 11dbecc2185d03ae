import { errorMessage } from "../../../../shared/text/error-message.ts";
import { textReader } from "../../../../shared/text/texts.ts";
import { createMessage } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { changeSession } from "../../../sessions/state/live-session.ts";
import type { SkillInspection } from "../../management/inspection.ts";

const texts = {
  changed: {
    "zh-CN": "专家未能开始：它需要的技能 {name} 在安装后被改动过。请还原改动，或移走这个技能的文件夹，然后重新发送。",
    "en-US":
      "The expert could not start: its skill {name} was changed after it was installed. Undo the change or move the skill's folder away, then send the prompt again.",
  },
  runtime: {
    "zh-CN": "专家未能开始：它需要的技能 {name} 缺少运行环境。请安装该技能声明的运行环境和模块，然后重新发送。",
    "en-US":
      "The expert could not start: its skill {name} lacks its runtime. Install the runtime and modules that the skill declares, then send the prompt again.",
  },
  conflict: {
    "zh-CN": "专家未能开始：已有另一个技能与它需要的 {name} 同名。请改名或移走那个技能，然后重新发送。",
    "en-US":
      "The expert could not start: another skill has the name of its skill {name}. Rename or remove that one, then send the prompt again.",
  },
  other: {
    "zh-CN": "专家未能开始：它需要的技能无法准备。",
    "en-US": "The expert could not start: its skills could not be prepared.",
  },
  detail: { "zh-CN": "详情：`{detail}`", "en-US": "Details: `{detail}`" },
};

/** A skill that an expert needs is neither ready nor something that the host could install. */
export class RequiredSkillError extends Error {
  readonly obstacle: "changed" | "runtime" | "conflict";
  readonly skillName: string;

  constructor(obstacle: RequiredSkillError["obstacle"], skillName: string, message: string) {
    super(message);
    this.obstacle = obstacle;
    this.skillName = skillName;
  }

  static of({ status, skillId, identity, reason }: SkillInspection): RequiredSkillError {
    const name = skillId?.split(":").at(-1) ?? identity.packageId;
    return new RequiredSkillError(
      status === "unsupported" ? "runtime" : "changed",
      name,
      reason ?? "EXPERT_SKILL_NOT_READY",
    );
  }
}

/** No model answers such a turn, so the thread would otherwise show nothing but that it failed. */
export function tellPreparationFailure(host: CorvantaBackendHost, sessionId: string, error: unknown): void {
  if (!host.sessions.has(sessionId)) return;
  const t = textReader(texts, () => host.preferences.language);
  const reason = error instanceof RequiredSkillError ? t(error.obstacle, { name: error.skillName }) : t("other");
  const message = createMessage(
    "assistant",
    "Corvanta",
    `${reason}\n\n${t("detail", { detail: errorMessage(error) })}`,
  );
  changeSession(host, sessionId, ({ messages }) => ({ messages: [...messages, message] }));
  host.schedulePersist();
}

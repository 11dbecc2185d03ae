// The hub, the tour and the agenda all say what to fill in with the same words.
import { oldestClientVersions } from "../../../../shared/outside-clients.ts";

const version = oldestClientVersions.feishu;

export const noFeishuClientText = {
  "zh-CN": `连接飞书需要它的命令行客户端 ${version} 或更新的版本。请把客户端的路径填入环境变量 CORVANTA_FEISHU_CLIENT，再重新启动 Corvanta。`,
  "en-US": `Connecting needs Feishu's command-line client ${version} or newer. Set CORVANTA_FEISHU_CLIENT to its path and start Corvanta again.`,
} as const;

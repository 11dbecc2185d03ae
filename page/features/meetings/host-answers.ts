/*
 * Turns the outcome of a host request into a result that the panel can show. Callers pass the
 * pending request to answerOf and test `ok`, without a catch of their own. A success goes through
 * untouched. A failure first loses a lead that the panel's sentence repeats, and then, in English,
 * has its known phrases put into that language.
 */
import type { MeetingResult } from "../../../shared/meetings/records.ts";
import { errorReason } from "../../../shared/text/error-message.ts";
import { currentLanguage } from "../../texts/texts.ts";

/** The host words its failures in Chinese. */
const english = Object.entries({
  非法的会议目录路径: "This isn't a meeting's folder",
  名称包含非法字符或为空: "The name is empty, too long, or has a character that folders can't have",
  已存在同名录音: "Another recording has this name",
  非法的文件名: "The file name isn't valid",
  音频文件不存在: "The audio file is missing",
  "音频文件过大，请在文件夹中播放": "The audio file is too large. Play it from its folder",
  "转写文本过大，请在文件夹中查看": "The transcript is too large. Open it from its folder",
  会议元数据不存在: "The meeting's recording.json is missing",
  会议元数据已损坏: "The meeting's recording.json is damaged",
  录音会话不存在或已结束: "The recording has already ended",
  "写入返回长度为 0，可能磁盘已满": "The disk may be full",
  "没有识别到语音。": "No speech was recognized.",
  "中途出错，已保留原来更完整的转写文本：": "It stopped midway, and the earlier, longer transcript was kept: ",
  "无法从视频中提取声音：它可能没有音轨或已损坏，也可能是本机没有 ffmpeg。":
    "No sound could be taken from the video. It may have none or be damaged, or ffmpeg isn't installed.",
  该录音尚未转写: "This recording has no transcript yet",
  未找到该会议记录: "The meeting wasn't found",
  未找到会议总结记录: "The summary wasn't found",
  模型没有返回内容: "The model gave no answer",
  "大模型接口尚未配置，请配置后重试": "no model is set up, for example because you have signed out",
  "。原文已留档，可重试。": ". The transcript is kept, so you can try again.",
  "无法连接 Cloudflare API，请检查网络或代理设置。": "Cloudflare can't be reached. Check your network or proxy.",
  "Cloudflare 连接已失效，请在连接器中重新连接。":
    "The connection to Cloudflare has expired. Connect it again under Connectors.",
  "转写服务暂时不可用（模型路由失败），请稍后重试。": "The transcription service is unavailable. Try again later.",
  "转写请求失败（": "The request was refused (",
  "）：请在 Cloudflare 连接器中重新授权或补充权限。": "). Authorize Cloudflare again under Connectors.",
  "）：请求过于频繁或共享额度已用尽，请稍后重试。":
    "). There were too many requests, or the quota is used up. Try again later.",
  "）：请检查服务状态后重试。": "). Check the service's status and try again.",
  "总结失败：": "The summary failed: ",
  "这场会议正在转写，请等待完成。": "This meeting is being transcribed. Wait until that is done.",
  "这场会议正在总结，请等待完成。": "This meeting is being summarized. Wait until that is done.",
  该会议已删除: "The meeting was deleted",
  "总结期间现有的总结被修改过，已保留修改后的内容。如需新的总结，请再总结一次。":
    "The present summary was edited meanwhile, so it was kept. Summarize again if you want a new one.",
  "无法创建会议录音目录：": "The meeting's folder couldn't be created: ",
  "读取音频失败：": "The audio couldn't be read: ",
});

/** The leads that the panel's own sentences already say. */
const repeatedLead =
  /^(?:重命名|保存录音|删除录音|[读保][取存](?:转写文本|会议总结)|扫描会议目录|导入音频|写入录音数据|切换录音分段)失败：/;

/** The host's result, with a failure in the user's language. A request that throws becomes a failure too. */
export async function answerOf<Data>(request: Promise<MeetingResult<Data>>): Promise<MeetingResult<Data>> {
  const result = await request.catch((error) => ({ ok: false as const, error: errorReason(error) }));
  if (result.ok) return result;
  // In a language other than en-US the list is empty, so the host's Chinese wording stays.
  const phrases = currentLanguage() === "en-US" ? english : [];
  // Phrases are replaced one after another within the same text, so a message made of pieces is
  // translated piece by piece. "转写请求失败（429）：请检查服务状态后重试。" becomes "The request was refused (429).
  // Check the service's status and try again." Wording that matches no phrase stays as it came.
  // Each phrase is replaced once, and a dollar sign in an English phrase could be read as a
  // replacement pattern.
  const error = phrases.reduce(
    (text, [chinese, phrase]) => text.replace(chinese, phrase),
    result.error.replace(repeatedLead, ""),
  );
  return { ok: false, error };
}

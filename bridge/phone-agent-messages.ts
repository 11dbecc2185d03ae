/**
 * Turns the host's answer about cloud phones into its snapshot, or into an error that carries a
 * known code and the sentence for it. The code is first narrowed to the keys of the message table,
 * so the lookup that follows always finds a sentence.
 */
const serviceUnavailable = "暂时无法连接设备服务，请检查网络后重试。";

/** What a user reads of a cloud phone's failure, by its code; the panel knows failures by both. */
export const PHONE_AGENT_CLOUD_MESSAGES = {
  phone_device_code_invalid: "激活码无效、已过期或已撤销，请核对后重试。",
  phone_device_unavailable: "这台设备暂不可用，请刷新列表。",
  phone_device_request_conflict: "请求冲突，请重新提交。",
  wallet_unauthorized: "客户端验证失败，请联系管理员。",
  unauthorized: "服务验证失败，请联系管理员。",
  too_many_attempts: "尝试次数过多，请稍后再试。",
  rate_limited: "请求过于频繁，请稍后再试。",
  phone_device_not_ready: "云手机尚未就绪，请稍后再试。",
  phone_device_service_unavailable: serviceUnavailable,
  unavailable: serviceUnavailable,
  invalid_response: serviceUnavailable,
  invalid_body: "激活请求无效，请检查后重试。",
  phone_device_busy: "手机正在处理操作，请稍后再试。",
} as const;

export type PhoneAgentCloudCode = keyof typeof PHONE_AGENT_CLOUD_MESSAGES;

export type PhoneAgentDevicesAnswer = { ok: true; snapshot: unknown } | { ok: false; error?: { code?: unknown } };

/**
 * "rate_limited" comes back unchanged, while 42, undefined and an unlisted string all become
 * "unavailable".
 */
export function phoneAgentCloudErrorCode(code: unknown): PhoneAgentCloudCode {
  // Own keys only: `in` would also accept inherited names such as "toString", whose value is no
  // sentence.
  return typeof code === "string" && Object.hasOwn(PHONE_AGENT_CLOUD_MESSAGES, code)
    ? (code as PhoneAgentCloudCode)
    : "unavailable";
}

/**
 * Throws at once rather than rejecting; the bridge calls it in an async function, where that
 * becomes a rejection.
 */
export function unwrapPhoneAgentDevices(answer: PhoneAgentDevicesAnswer): unknown {
  if (answer.ok) return answer.snapshot;
  const code = phoneAgentCloudErrorCode(answer.error?.code);
  throw Object.assign(new Error(PHONE_AGENT_CLOUD_MESSAGES[code]), { code });
}

/** What the page may know of the phone that the agent operates. */
export interface PhoneAgentState {
  status: "disconnected";
}

/** What a child program needs to reach the phone; empty while none is connected. */
export type PhoneEnvironment = Partial<
  Record<"PHONE_AGENT_ADB" | "PHONE_AGENT_SERIAL" | "ANDROID_SERIAL" | "PHONE_HARNESS_ADB", string>
>;

export type PhoneAgentEvent = {
  event: "approval_accepted" | "approval_requested" | "execution_started" | "execution_finished";
  sessionId: string;
  commandId: string;
} & Record<string, unknown>;

/** The phone that a task was begun on. */
export interface PhoneTarget {
  deviceId: string;
  serial: string;
  taskId: string;
}

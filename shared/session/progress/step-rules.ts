/** The worker roles under which a step can be shown. */
export const agentRoles = ["file", "computer", "coding", "search", "browser"] as const;
export type AgentRole = (typeof agentRoles)[number];

/** A session keeps its newest steps, newest first. */
export const MAX_RUNTIME_STEPS = 18;

import { onTestFinished, vi } from "vitest";
import { createHostileProject, type HostileProject } from "../../dev/hostile-project.ts";
import { startThread } from "./approvals/approvals.fixture.ts";

/** A scripted thread in the hostile project, whose home folder is the host's until the test ends. */
export async function openHostileProject(project: HostileProject = createHostileProject()) {
  onTestFinished(project.remove);
  for (const [name, value] of Object.entries(project.env)) vi.stubEnv(name, value);
  onTestFinished(() => void vi.unstubAllEnvs());
  const thread = await startThread({ workspace: project.workspace });
  const { home, plant, link } = project;
  /** Looks at all that the gateway was asked, and at whatever else is given. */
  const harm = (...made: unknown[]) => project.harm(thread.gateway.asked, made);
  return Object.assign(thread, { home, plant, link, harm });
}

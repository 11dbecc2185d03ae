/*
 * Prepares an application whose workbench already holds 300 named threads. The application signs
 * in and prints where its data lies; once it has quit, a host opened directly on the `state`
 * folder there adds the threads. The caller gets a walk with nothing running and starts the
 * application again itself.
 */
import { join } from "node:path";
import { CorvantaBackendHost } from "../../host/corvanta-backend-host.ts";
import { beginWalk, signIn, type Walk, workbenchOpens } from "../../tests/application.ts";
import type { StandInGatewayOptions } from "../gateway/stand-in-gateway.ts";

export const threads = 300;

/** Signs in once and fills the workbench while nothing else has it open. */
export async function beginFilledWalk(gatewayOptions?: StandInGatewayOptions): Promise<Walk> {
  const walk = await beginWalk(gatewayOptions);
  const application = await walk.start();
  await signIn(application.page);
  await workbenchOpens(application.page);
  const [, dataFolder = ""] = /data lies in (.*)/.exec(application.output()) ?? [];
  await application.quit();
  const host = new CorvantaBackendHost(join(dataFolder, "state"));
  for (let number = 0; number < threads; number++) {
    const { id } = host.createSessionDraft();
    // The four words take turns, so a search for one of them finds 75 of the 300 threads: number 5
    // becomes "线程 5: 合同", as 5 % 4 is 1.
    host.renameSession({ sessionId: id, title: `线程 ${number}: ${["周报", "合同", "预算", "website"][number % 4]}` });
  }
  host.dispose();
  return walk;
}

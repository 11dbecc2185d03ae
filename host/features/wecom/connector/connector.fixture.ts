/*
 * Sets up a connector for tests in a temporary folder, with the practice commands run in the same
 * process. A runner turns each command's answer into the output that a client would print, and a
 * minimal connection hands out that runner. The returned helpers follow the connector's own order:
 * a read executes directly, while a write is prepared, described and then sent with the evidence
 * of its preparation.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { runCommand } from "../../../../dev/wecom/commands.ts";
import { type Company, companyIn } from "../../../../dev/wecom/company.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import type { WecomConnectionService } from "../connection/connection-service.ts";
import type { Json } from "../json.ts";
import { buildWecomApprovalDetail } from "../tools/approval-texts.ts";
import { createWecomWorkspaceConnector } from "./workspace-connector.ts";

/** The connector over the practice client's commands, without a process for each. `answered` may change an answer. */
export function openConnector(changes: Partial<Company> = {}, answered = (answer: Json): object => answer) {
  const folder = createTestFolder();
  const company = companyIn(folder);
  company.change(changes);
  const runner = {
    async run(args: readonly string[], { cwd = folder } = {}) {
      const { exitCode, printed } = runCommand(company, args, cwd, () => company.read().user);
      // Plain text is passed on as it is; only object answers go through `answered`, as a shallow
      // copy.
      const stdout = typeof printed === "string" ? printed : JSON.stringify(answered({ ...printed }), null, 2);
      return { exitCode, stdout, stderr: "" };
    },
  };
  const connector = createWecomWorkspaceConnector({
    stateRoot: join(folder, "state"),
    vaultDir: join(folder, "vault"),
    connection: {
      // The cast is needed because verifiedAccess is the only member given here. Its fixed
      // fingerprints keep an approval bound to the same login.
      verifiedAccess: async () => ({ fingerprint: "login", accountFingerprint: "account", runner }),
    } as unknown as WecomConnectionService,
  });
  const file = join(folder, "报告.md");
  writeFileSync(file, "# 报告");
  const sessionId = "session";
  const read = (operation: string, parameters = {}) => connector.execute({ operation, parameters }, { sessionId });
  const prepare = (operation: string, parameters = {}) =>
    connector.prepareApproval({ operation, parameters }, { sessionId, allowedLocalPaths: [file] });
  type Prepared = Awaited<ReturnType<typeof prepare>>;
  // Takes the binding out of the prepared approval and sends all the rest back as evidence, as an
  // approved write requires.
  const send = (operation: string, parameters: object, { bindingFingerprint, ...evidence }: Prepared) =>
    connector.execute({ operation, parameters }, { sessionId, approved: true, bindingFingerprint, evidence });
  async function write(operation: string, parameters = {}) {
    const prepared = await prepare(operation, parameters);
    const card = buildWecomApprovalDetail({ operation, parameters }, prepared);
    return { card, ...(await send(operation, parameters, prepared)) };
  }
  return { company, file, read, prepare, send, write };
}

/*
 * Checks which model a turn asks when the settings change between its requests, and whether the
 * thread notes the change. Each test starts a turn, interrupts it with a refusal or an approval,
 * changes something and lets it go on. The models are then read from the requests that reached the
 * scripted gateway, so the order of the scripted replies has to match the order of the requests.
 */
import { expect, test } from "vitest";
import { json, refusal } from "../../../dev/gateway/answer.ts";
import type { ProviderConfig } from "../../../shared/providers/provider-settings.ts";
import { calling } from "../../agent/turn/scripted-host.fixture.ts";
import { running, startThread } from "../../permissions/approvals/approvals.fixture.ts";
import { ownProvider } from "../../providers/own-provider.fixture.ts";

type Thread = Awaited<ReturnType<typeof startThread>>;

const [chosen, other] = ["corvanta-practice", "gemini-3.7-flash"];

const read = calling("read_file", { path: "a.txt" });
const refused = refusal(404, "model_not_found", "There is no such model.");
/**
 * Notes are recognised by their Chinese title, which must stay the same as in turn-route.ts.
 */
const notesOf = ({ session }: Thread) =>
  session().messages.flatMap(({ title }) => (title === "模型已更换" ? title : []));

function answerWith({ host, gateway }: Thread, changes: Partial<ProviderConfig>): void {
  // A provider with the same id is replaced, so a second call changes the first one's settings.
  // Provider and reasoning binding get the same model: isSetUp accepts a route that matches
  // either, so an old model left in one of them would still count as set up.
  const provider = { ...ownProvider(gateway), model: chosen, ...changes };
  const { providers, modelBindings } = host.providerSettings;
  host.updateProviderSettings({
    ...host.providerSettings,
    activeProviderId: provider.id,
    providers: [provider, ...providers.filter(({ id }) => id !== provider.id)],
    modelBindings: { ...modelBindings, reasoning: { providerId: provider.id, model: provider.model } },
  });
}

/** From now on the account has only the other model. */
const replaceModel = ({ gateway }: Thread) =>
  gateway.scriptAnswers(
    "/v1/models",
    json({ object: "list", data: [{ id: other, supported_endpoint_types: ["openai"] }] }),
  );

// Each row gives a name, the model expected at the end, the setup before the turn and the change
// during its pause. The corrected address keeps the model and still earns a note, because
// fixRouteOfTurn compares whole routes.
test.each<[string, string, (thread: Thread) => void, (thread: Thread) => void]>([
  [
    "the corrected address",
    chosen,
    (thread) => answerWith(thread, {}),
    (thread) => answerWith(thread, { baseUrl: thread.gateway.origin.replace("127.0.0.1", "localhost") }),
  ],
  [
    "the provider's new model",
    other,
    (thread) => answerWith(thread, {}),
    (thread) => answerWith(thread, { model: other }),
  ],
  ["the account's new model", other, replaceModel, () => {}],
])("a paused turn goes on with %s, and its thread says so once", async (_, model, prepare, change) => {
  const thread = await startThread({ files: { "a.txt": "alpha" } });
  prepare(thread);
  await thread.ask("Read a.txt", read, refused);
  change(thread);
  // The first resume reads the file again and is refused, which pauses the turn once more; the
  // second gets the answer. Two resumes show that the note isn't repeated once the new route is
  // fixed.
  thread.gateway.scriptReplies(read, refusal(400, "down", "Down."), { text: "Done." });
  await thread.resume();
  await thread.resume();
  expect([thread.answer(), thread.requests().at(-1)?.model, notesOf(thread).length]).toEqual(["Done.", model, 1]);
});

test("what follows an approval and a resume is asked of the model that is there by then", async () => {
  const thread = await startThread();
  answerWith(thread, {});
  await thread.ask("Build it", running("touch built"));
  answerWith(thread, { model: other });
  thread.gateway.scriptReplies(refusal(400, "down", "Down."), { text: "Built." });
  await thread.approve();
  await thread.resume();
  // The first request went out before the change. The one after the approval is refused and the
  // one after the resume succeeds, both with the new model.
  expect([thread.answer(), ...thread.requests().map(({ model }) => model)]).toEqual(["Built.", chosen, other, other]);
  expect(notesOf(thread)).toHaveLength(1);
});

test("a turn keeps its model while the user has it, whatever the thread asks by then", async () => {
  const thread = await startThread({ files: { "a.txt": "alpha" } });
  await thread.ask("Read a.txt", read, refused);
  await thread.host.setSessionModelPreference({
    sessionId: thread.sessionId,
    preference: { modelId: other, reasoningEffort: null },
  });
  thread.gateway.scriptReplies({ text: "Done." });
  await thread.resume();
  // A new preference doesn't take the old model away, so the turn's own route still holds and no
  // note is written.
  expect([thread.requests().at(-1)?.model, notesOf(thread)]).toEqual([chosen, []]);
});

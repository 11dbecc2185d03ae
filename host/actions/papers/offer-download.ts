/*
 * Turns the output of a finished PDF read into a request to approve the download of what the paper
 * publishes. Resources named in the text come first; the web is searched just when no repository
 * is among them and the prompt doesn't rule out the network. The listing is then posted to the
 * thread, the host's outline and plan phases are set, and the approval is requested last. Nothing
 * is downloaded here: the approval carries the suggestion that does it.
 */
import { quotedArguments } from "../../../shared/agent/display-commands.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import { displayNameForPath } from "../../../shared/paths.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { createMessage, getLatestUserPrompt } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { changeThread } from "../../permissions/approvals/thread-updates.ts";
import { isStopped } from "../authority/authority-snapshot.ts";
import { hasExplicitNoNetworkIntent } from "../intents/prompt-wishes.ts";
import { WEB_SEARCH_OPTIONS } from "../native/native-web.ts";
import { withSuggestionFirst } from "../outline/outline.ts";
import {
  dedupePaperResources,
  extractPaperResourceCandidatesFromText,
  paperResourcesFromSearchSources,
  wantsPaperResourceDownload,
} from "./find-resources.ts";
import { buildPaperResourceDownloadStagedMessageV2, buildPaperResourcePlanPhases } from "./messages.ts";
import { buildPaperResourceDownloadApprovalV3, countRepositories, paperResourceRoot } from "./resource-request.ts";
import { CODE_HOST } from "./resource-urls.ts";
import { derivePaperResourceSearchQueries, inferPaperTitleForResourceSearch } from "./search-queries.ts";

const MAX_FOUND_REPOSITORIES = 3;

/** The path of the paper that a run has read for the sake of its resources; null for any other run. */
export function paperReadForResources(session: Session, { status, command }: ExecutionRecord): string | null {
  // A command without a quoted argument leaves the path empty, and the test for .pdf then turns
  // the run down.
  const [path = ""] = quotedArguments("Read-Document", command) ?? [];
  // Without the path, whose own words would answer the tests.
  const request = (getLatestUserPrompt(session) ?? "").replace(path, "");
  const isWanted = /\.pdf$/i.test(path) && wantsPaperResourceDownload(request);
  return isWanted && status === "completed" && session.workspacePath ? path : null;
}

/** After a paper was read for its resources, asks whether to download them. Null for other runs, or with none found. */
export async function offerPaperResourceDownload(
  host: CorvantaBackendHost,
  session: Session,
  record: ExecutionRecord,
): Promise<SessionResponse | null> {
  const paperPath = paperReadForResources(session, record);
  const prompt = getLatestUserPrompt(session) ?? "";
  const { id: sessionId, workspacePath } = session;
  if (!paperPath) return null;

  // Blanks the lines that the reading added to the paper. A line such as "## Page 12" has 10
  // characters, long enough to be taken for the paper's title later.
  const text = record.stdout.replace(/^DocumentEvidence: .*|^## Page \d+$/gm, "");
  const named = extractPaperResourceCandidatesFromText(text);
  // Datasets don't count here: a paper that names a dataset but no repository is still searched
  // for.
  const needsSearch = countRepositories(named) === 0 && !hasExplicitNoNetworkIntent(prompt);
  const { found, failures } = needsSearch ? await searchRepositories(host, prompt, text) : { found: [], failures: [] };
  const candidates = dedupePaperResources([...named, ...found]);
  // Asked after the search has been awaited and before the thread is written to, since the thread
  // may have been stopped in between.
  if (isStopped(host, sessionId)) return null;
  if (candidates.length === 0) {
    const none = "我已读取论文，但没有定位到可下载或记录的资源链接。";
    changeThread(host, sessionId, {}, createMessage("assistant", "Corvanta", none));
    return null;
  }

  // Both come from one call, so the outline's entry and the approval refer to the same command id.
  const { suggestion, approval } = buildPaperResourceDownloadApprovalV3(
    sessionId,
    record.turnMessageId ?? null,
    workspacePath,
    candidates,
    displayNameForPath(paperPath),
  );
  const listing = buildPaperResourceDownloadStagedMessageV2(candidates, paperResourceRoot(workspacePath), failures);
  changeThread(host, sessionId, {}, createMessage("assistant", "Corvanta", listing));
  host.executionOutline = withSuggestionFirst(host.executionOutline, suggestion);
  host.planPhases = buildPaperResourcePlanPhases("staged");
  return host.requestApproval(approval);
}

/** Only hits that match the paper are kept: the user approves the list as a whole. */
async function searchRepositories(host: CorvantaBackendHost, prompt: string, text: string) {
  // A failed search costs just its own hits. Results keep the order of the queries, so hits of the
  // first query come first when the list is cut.
  const searches = await Promise.allSettled(
    derivePaperResourceSearchQueries(prompt, text).map((query) =>
      host.providerService.searchWeb(query, [CODE_HOST], [], undefined, WEB_SEARCH_OPTIONS),
    ),
  );
  const sources = searches.flatMap((search) => (search.status === "fulfilled" ? search.value.result.sources : []));
  const hits = paperResourcesFromSearchSources(sources, text, inferPaperTitleForResourceSearch(text));
  // Filtering comes before the cut, so weak hits take none of the three places.
  return {
    found: hits.filter(({ verified }) => verified).slice(0, MAX_FOUND_REPOSITORIES),
    failures: searches.filter(({ status }) => status === "rejected"),
  };
}

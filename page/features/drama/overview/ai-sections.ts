// The AI's work on the notes. It goes on while the overview is closed, so its end may come from a poll as well as from the
// answer to the request.
import type { DramaAuthoringTask } from "../../../../shared/drama/authoring-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import {
  type DramaSettlementNotes,
  type DramaSettlementSection,
  isDramaSettlementSection,
} from "../../../../shared/drama/settlement-sections.ts";
import { dramaAuthoringErrorMessage } from "../error-text.ts";
import { ProjectReader } from "../read-project.ts";
import type { SectionNotes } from "./notes.ts";
import type { SettlementApi } from "./overview.ts";
import { t } from "./texts.ts";

const POLL_PAUSE = 1500;

export interface SectionAi {
  status: DramaAuthoringTask["status"];
  taskId: string;
  /** The task before this request: until the host lists the new one, it must not be taken for it. */
  previousTaskId?: string | undefined;
  /** The edits of the note when the request began. */
  edits: number;
  message: string;
  /** What the AI wrote while the user went on typing. The next save of the user's note would replace it. */
  aside?: string | undefined;
}

export interface AiSectionsOptions {
  project: DramaProjectDocument;
  episodeId: string | undefined;
  api: SettlementApi;
  notes: SectionNotes;
  onProject(project: DramaProjectDocument): void;
  /** Something that the overview shows has changed. */
  changed(): void;
  notify(notice: string): void;
}

export class AiSections {
  readonly #options: AiSectionsOptions;
  readonly #states = new Map<DramaSettlementSection, SectionAi>();
  readonly #requests = new Set<DramaSettlementSection>();
  readonly #reader: ProjectReader;
  #project: DramaProjectDocument;
  /** Rises with every save and at both ends of a request: a poll that began before may bring an older project. */
  #revision = 0;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #isClosed = false;

  constructor(options: AiSectionsOptions) {
    this.#options = options;
    this.#project = options.project;
    this.#reader = new ProjectReader(options.api, options.project.id);
    this.#followTasks();
    this.#schedulePoll();
  }

  state(section: DramaSettlementSection): SectionAi | undefined {
    return this.#states.get(section);
  }

  isRunning(section: DramaSettlementSection): boolean {
    return this.#requests.has(section) || this.#states.get(section)?.status === "running";
  }

  /** Puts the AI's text below what the user typed meanwhile. */
  addAside(section: DramaSettlementSection): void {
    const { notes, notify, changed } = this.#options;
    const state = this.#states.get(section);
    if (!state?.aside) return;
    notify(t("unsaved"));
    notes.edit(section, [notes.text(section).trim(), state.aside].filter(Boolean).join("\n\n"));
    this.#states.set(section, { ...state, aside: undefined, message: "" });
    changed();
  }

  /** Takes in a project that a save returned. */
  takeSaved(project: DramaProjectDocument): void {
    this.#revision++;
    this.#take(project);
  }

  /** Answers that are still on their way reach only `onProject`. */
  close(): void {
    this.#isClosed = true;
    clearTimeout(this.#timer);
  }

  async expand(section: DramaSettlementSection): Promise<void> {
    if (this.#isClosed || this.isRunning(section)) return;
    const { notes, episodeId, api } = this.#options;
    const asked: SectionAi = {
      status: "running",
      taskId: `local-settlement-${section}-${Date.now()}`,
      previousTaskId: this.#states.get(section)?.taskId,
      edits: notes.edits(section),
      message: "",
    };
    this.#states.set(section, asked);
    this.#revision++;
    this.#requests.add(section);
    this.#options.changed();
    const brief = notes.text(section).trim();
    try {
      if (notes.isUnsaved(section)) await this.#saveNote(section, asked.edits);
      this.#take(withTask(this.#project, section, episodeId, asked.taskId));
      this.#schedulePoll();
      const project = await api.expandPromptCorvantaDramaSettlement({
        projectId: this.#project.id,
        ...(episodeId && { episodeId }),
        section,
        ...(brief && { brief }),
      });
      this.#endRequest(section);
      this.#take(project);
      if (this.#isClosed) return;
      this.#applyResult(section, asked);
      this.#options.changed();
    } catch (error) {
      this.#endRequest(section);
      if (this.#isClosed) return this.#passOnNewest();
      const message = dramaAuthoringErrorMessage(error);
      this.#states.set(section, { ...(this.#states.get(section) ?? asked), status: "failed", message });
      this.#options.changed();
      this.#take(withFailedTasks(this.#project, section, episodeId, message));
      await this.#reader.read(this.#takeUnlessOld()).catch(() => false);
    }
    this.#schedulePoll();
  }

  /** Since the overview was closed, the user has gone on with the project elsewhere. */
  async #passOnNewest(): Promise<void> {
    const pass = (project: DramaProjectDocument) => {
      this.#options.onProject(project);
      return true;
    };
    await this.#reader.read(pass).catch(() => false);
  }

  /** A later save would otherwise change the note behind the AI, whose text the host would then refuse. */
  async #saveNote(section: DramaSettlementSection, edits: number): Promise<void> {
    const { notes, episodeId, api, notify, changed } = this.#options;
    const saved = await api.savePromptCorvantaDramaSettlement({
      projectId: this.#project.id,
      ...(episodeId && { episodeId }),
      notes: { ...this.#storedNotes(), [section]: notes.text(section) },
    });
    this.takeSaved(saved.project);
    if (notes.edits(section) === edits) notes.takeStored(section, undefined);
    if (!notes.hasUnsaved) notify("");
    if (!this.#isClosed) changed();
  }

  #storedNotes(): DramaSettlementNotes | undefined {
    const episode = this.#project.episodes.find(({ id }) => id === this.#options.episodeId);
    return (episode?.settlement ?? this.#project.settlement)?.notes;
  }

  #endRequest(section: DramaSettlementSection): void {
    this.#revision++;
    this.#requests.delete(section);
  }

  #take(project: DramaProjectDocument): void {
    this.#project = project;
    this.#options.onProject(project);
  }

  /** What the user typed after asking stays, and stays unsaved. */
  #applyResult(section: DramaSettlementSection, asked: SectionAi): void {
    const { notes, episodeId, notify } = this.#options;
    const stored = this.#storedNotes()?.[section];
    const isEdited = notes.edits(section) !== asked.edits;
    if (!isEdited) {
      notes.takeStored(section, stored);
      if (!notes.hasUnsaved) notify(t("aiSaved"));
    }
    const taskId = latestTask(this.#project, section, episodeId)?.id ?? asked.taskId;
    const message = t(isEdited ? "aiKeptTyping" : "aiDone");
    this.#states.set(section, {
      ...{ ...asked, status: "succeeded", taskId, message },
      aside: isEdited && stored !== notes.text(section) ? stored : undefined,
    });
  }

  /** Follows the host's tasks, also those that were begun before the overview was opened. */
  #followTasks(): void {
    const { notes, episodeId } = this.#options;
    const sections = new Set((this.#project.authoringTasks ?? []).map(({ targetId }) => targetId));
    for (const section of [...sections].filter(isDramaSettlementSection)) {
      const task = latestTask(this.#project, section, episodeId);
      const known = this.#states.get(section);
      if (!task || (known?.status === "running" && task.id === known.previousTaskId)) continue;
      if (known?.taskId === task.id && known.status === task.status) continue;
      const state: SectionAi = {
        status: task.status,
        taskId: task.id,
        edits: known?.edits ?? notes.edits(section),
        message: task.errorMessage ? dramaAuthoringErrorMessage(task.errorMessage) : "",
      };
      this.#states.set(section, state);
      if (task.status === "succeeded" && known?.status === "running") this.#applyResult(section, state);
    }
  }

  #schedulePoll(): void {
    const isPending = this.#requests.size > 0 || [...this.#states.values()].some(({ status }) => status === "running");
    if (this.#isClosed || !isPending) {
      clearTimeout(this.#timer);
      this.#timer = undefined;
    } else {
      this.#timer ??= setTimeout(async () => {
        // After a failure the next poll tries again.
        await this.#reader.readChanged(this.#takeUnlessOld()).catch(() => {});
        this.#timer = undefined;
        this.#schedulePoll();
      }, POLL_PAUSE);
    }
  }

  #takeUnlessOld(): (project: DramaProjectDocument) => boolean {
    const revision = this.#revision;
    return (project) => {
      if (this.#isClosed || revision !== this.#revision) return false;
      this.#take(project);
      this.#followTasks();
      this.#options.changed();
      return true;
    };
  }
}

const isOf = (section: DramaSettlementSection, episodeId: string | undefined) => (task: DramaAuthoringTask) =>
  task.kind === "settlement" && task.targetId === section && (task.episodeId ?? "") === (episodeId ?? "");

const latestTask = (project: DramaProjectDocument, section: DramaSettlementSection, episodeId: string | undefined) =>
  project.authoringTasks?.findLast(isOf(section, episodeId));

/** So that the whole studio knows of the work before the host lists it. */
function withTask(
  project: DramaProjectDocument,
  section: DramaSettlementSection,
  episodeId = "",
  id: string,
): DramaProjectDocument {
  const now = new Date().toISOString();
  const scope = { kind: "settlement", episodeId, targetId: section } as const;
  const task: DramaAuthoringTask = { id, ...scope, status: "running", createdAt: now, updatedAt: now };
  return { ...project, authoringTasks: [...(project.authoringTasks ?? []), task] };
}

function withFailedTasks(
  project: DramaProjectDocument,
  section: DramaSettlementSection,
  episodeId: string | undefined,
  errorMessage: string,
): DramaProjectDocument {
  const isEnded = isOf(section, episodeId);
  const updatedAt = new Date().toISOString();
  const authoringTasks = (project.authoringTasks ?? []).map((task) =>
    isEnded(task) && task.status === "running" ? { ...task, status: "failed" as const, updatedAt, errorMessage } : task,
  );
  return { ...project, authoringTasks };
}

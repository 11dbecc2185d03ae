import type { DramaProjectDocument } from "../../../shared/drama/project-records.ts";
import type { DramaHostCalls } from "./host-calls.ts";

type ListCalls = Pick<DramaHostCalls, "listPromptCorvantaDramaProjects" | "getPromptCorvantaDramaVersion">;

/** Reads one project for the polls of a layer that shows it. */
export class ProjectReader {
  readonly #api: ListCalls;
  readonly #projectId: string;
  /** The version of the list that the layer has taken in. */
  #taken: number | undefined;

  constructor(api: ListCalls, projectId: string) {
    this.#api = api;
    this.#projectId = projectId;
  }

  /** Hands the project to `take`, but only if the host's list has changed since `take` last returned true. */
  async readChanged(take: (project: DramaProjectDocument) => boolean): Promise<void> {
    const version = await this.#api.getPromptCorvantaDramaVersion();
    if (version !== this.#taken && (await this.read(take))) this.#taken = version;
  }

  async read(take: (project: DramaProjectDocument) => boolean): Promise<boolean> {
    const { projects } = await this.#api.listPromptCorvantaDramaProjects();
    const project = projects.find(({ id }) => id === this.#projectId);
    return project !== undefined && take(project);
  }
}

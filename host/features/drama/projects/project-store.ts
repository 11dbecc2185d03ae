// The life of projects: made, edited, kept as templates, deleted. Everything else changes a project where it lies.
import { randomUUID } from "node:crypto";
import type {
  DramaProjectDocument,
  DramaProjectTemplate,
  DramaShot,
  PromptCorvantaDramaProjectState,
} from "../../../../shared/drama/project-records.ts";
import { shotsOfEpisode } from "../../../../shared/drama/reading-rules.ts";
import type { DramaProjectSave, DramaSettlementSave, SavedDramaSettlement } from "../../../../shared/drama/requests.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";
import { parseDramaSettlementNotes } from "../document/settlement.ts";
import { checkDramaRatio, compilePromptCorvantaDramaProject, type DramaProjectIdea } from "./compile-project.ts";
import { withoutEpisode } from "./delete-episode.ts";
import { projectFromTemplate } from "./from-template.ts";
import { newProjectId } from "./identifiers.ts";
import { updatedProject } from "./update-project.ts";

/**
 * Compared with the length of the trimmed name, which counts UTF-16 units: 120 pass, 121 are
 * refused, and many emoji count as two.
 */
const MOST_NAME_CHARACTERS = 120;

/** `state` is changed where it lies; `persist` is called after each change. A failed operation changes nothing. */
export function createPromptCorvantaDramaProjectStore(state: PromptCorvantaDramaProjectState, persist: () => void) {
  // These names refer to the lists inside `state`, so changes must be made within them. Assigning
  // a new array to `state.projects` would leave this store working on the old one.
  const { projects, staleShotIdsByProject, templates } = state;
  const getProject = (id: string): DramaProjectDocument | undefined => projects.find((project) => project.id === id);
  // hasOwn keeps an id such as "constructor" from finding something inherited from Object. A
  // project without an entry counts as having no stale shots.
  const staleOf = (id: string) => (Object.hasOwn(staleShotIdsByProject, id) ? staleShotIdsByProject[id]! : []);

  function requireProject(id: string): DramaProjectDocument {
    const project = getProject(id);
    if (!project) throw new Error(`Drama project ${id} not found`);
    return project;
  }

  // `stored` must be the object that lies in the list, because indexOf compares by identity and
  // gives -1 for a copy. The callers fetch it with requireProject and don't wait in between.
  function replace(stored: DramaProjectDocument, project: DramaProjectDocument): DramaProjectDocument {
    projects[projects.indexOf(stored)] = project;
    persist();
    return project;
  }

  return {
    getProject,

    createProject(idea: DramaProjectIdea & { templateId?: string }): DramaProjectDocument {
      const compiled = compilePromptCorvantaDramaProject(idea);
      const project = idea.templateId ? fromTemplate(idea.templateId, compiled, idea) : compiled;
      // Checked before the first change to the state, so an id that is already taken leaves the
      // list and the stale entries as they were.
      if (getProject(project.id)) throw new Error("短剧项目已存在");
      projects.push(project);
      staleShotIdsByProject[project.id] = [];
      persist();
      return project;
    },

    deleteProject(id: string): void {
      const index = projects.findIndex((project) => project.id === id);
      // An unknown id is no error: the list stays as it is, but a leftover stale entry is still
      // removed and the state persisted.
      if (index >= 0) projects.splice(index, 1);
      delete staleShotIdsByProject[id];
      persist();
    },

    deleteEpisode(projectId: string, episodeId: string): DramaProjectDocument {
      const stored = requireProject(projectId);
      // An unknown episode throws here, before the stale list is touched. The stored document is
      // replaced only after that list has been reduced to the shots that are left.
      const project = withoutEpisode(stored, episodeId);
      const left = new Set(project.shots.map(({ id }) => id));
      staleShotIdsByProject[projectId] = staleOf(projectId).filter((id) => left.has(id));
      return replace(stored, project);
    },

    updateProject(save: DramaProjectSave): DramaProjectDocument {
      const stored = requireProject(save.projectId);
      // The new document is finished before replace is called, so an error in updatedProject
      // leaves the stored one in its place.
      return replace(stored, updatedProject(stored, save));
    },

    saveSettlement({ projectId, episodeId, notes, templateName }: DramaSettlementSave): SavedDramaSettlement {
      const project = getProject(projectId);
      if (!project) throw new Error("短剧项目不存在");
      const checked = parseDramaSettlementNotes(notes);
      const name = templateName?.trim();
      // Without a name no template is made. A name that was given but is blank, such as "  ",
      // trims to "" and is refused instead of being taken as missing.
      if (name !== undefined && (name === "" || name.length > MOST_NAME_CHARACTERS)) {
        throw new Error("模板名称需要 1–120 个字符");
      }
      const target = episodeId ? project.episodes.find(({ id }) => id === episodeId) : project;
      if (!target) throw new Error("Drama episode not found");

      const savedAt = new Date().toISOString();
      // The first change of this method. Notes, name and episode have been checked above, so a
      // refused call leaves the old settlement.
      target.settlement = { schemaVersion: 1, savedAt, notes: checked };
      // The project is copied after the settlement was written, so the template contains the new
      // notes. It also shares its time: createdAt equals savedAt.
      const template: DramaProjectTemplate | undefined =
        name === undefined
          ? undefined
          : { id: `drama-template-${randomUUID()}`, name, createdAt: savedAt, project: copyPlainData(project) };
      if (template) templates.push(template);
      persist();
      return { project, ...(template && { template }) };
    },

    listShotsByEpisode(projectId: string, episodeId: string): DramaShot[] {
      const project = getProject(projectId);
      const episode = project?.episodes.find(({ id }) => id === episodeId);
      return project && episode ? copyPlainData(shotsOfEpisode(project, episode)) : [];
    },

    // Returned as a new array, so a caller can sort or empty it without changing the state.
    getStaleShotIds: (projectId: string): string[] => [...staleOf(projectId)],

    /** Marks the shots that use the revision, and returns them. */
    markAssetRevisionChanged(projectId: string, previousRevisionId: string): string[] {
      const shots = getProject(projectId)?.shots.filter((shot) => shot.assetRevisionIds.includes(previousRevisionId));
      // An unknown project returns early, without a stale entry and without a save. A known
      // project where no shot uses the revision gets an empty answer but is still persisted.
      if (!shots) return [];
      const ids = shots.map(({ id }) => id);
      // The set keeps an id from being listed twice: with shot-1 already stale, marking shot-1 and
      // shot-2 gives shot-1, shot-2. The answer still names both.
      staleShotIdsByProject[projectId] = [...new Set([...staleOf(projectId), ...ids])];
      persist();
      return ids;
    },

    toJSON: (): PromptCorvantaDramaProjectState => copyPlainData(state),
  };

  // Stands after the return but can be called from createProject, because function declarations
  // are hoisted.
  function fromTemplate(templateId: string, compiled: DramaProjectDocument, idea: DramaProjectIdea) {
    const template = templates.find(({ id }) => id === templateId);
    if (!template) throw new Error("短剧画布模板不存在");
    const { title, creationMode, brief } = compiled;
    // Without an id in the idea a random one is drawn in place of the compiled one. createProject
    // still checks either against the existing projects.
    const id = idea.projectId ? compiled.id : newProjectId();
    // A ratio in the idea wins over the template's. Whichever applies is checked again, while a
    // template without one passes it on as undefined.
    const ratio = idea.ratio ?? template.project.ratio;
    if (ratio) checkDramaRatio(ratio);
    return projectFromTemplate(template.project, { id, title, creationMode, brief, ratio });
  }
}

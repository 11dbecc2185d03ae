import type { DramaCanvasDocument, DramaCanvasNode } from "../../../../shared/drama/canvas-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { ImageCanvasApi } from "./image-canvas.ts";
import { newNodeId } from "./new-node.ts";

/** The canvas as the user edits it. The host has its own copy, which it draws the pictures from. */
export class CanvasDraft {
  /** The newest copy from the host. */
  project: DramaProjectDocument;
  #canvas: DramaCanvasDocument;
  #isDirty = false;
  #edits = 0;
  #saves = 0;

  constructor(project: DramaProjectDocument) {
    this.project = project;
    this.#canvas = structuredClone(project.canvas) ?? {
      schemaVersion: 1,
      nodes: [],
      viewport: { x: 0, y: 0, zoom: 1 },
    };
  }

  get nodes(): readonly DramaCanvasNode[] {
    return this.#canvas.nodes;
  }

  get viewport(): DramaCanvasDocument["viewport"] {
    return this.#canvas.viewport;
  }

  get isDirty(): boolean {
    return this.#isDirty;
  }

  node(id: string): DramaCanvasNode | undefined {
    return this.#canvas.nodes.find((node) => node.id === id);
  }

  add(...nodes: DramaCanvasNode[]): void {
    this.#change([...this.#canvas.nodes, ...nodes]);
  }

  edit(id: string, changes: Partial<DramaCanvasNode>): void {
    this.#change(this.#canvas.nodes.map((node) => (node.id === id ? { ...node, ...changes } : node)));
  }

  /** Its picture stays among the project's assets. */
  remove(id: string): void {
    const others = this.#canvas.nodes.filter((node) => node.id !== id);
    this.#change(
      others.map((node) => ({ ...node, referenceNodeIds: node.referenceNodeIds.filter((other) => other !== id) })),
    );
  }

  /** Puts a copy without a past in a node's place, and returns its id. */
  renew(id: string): string {
    const renewedId = newNodeId();
    const nodes = this.#canvas.nodes.map((node) => {
      const referenceNodeIds = node.referenceNodeIds.map((other) => (other === id ? renewedId : other));
      if (node.id !== id) return { ...node, referenceNodeIds };
      const { jobId: _job, velmoraImageTask: _task, errorMessage: _error, ...kept } = node;
      return { ...kept, id: renewedId, referenceNodeIds, status: "draft" as const };
    });
    this.#change(nodes);
    return renewedId;
  }

  /** What is in view is stored with the next save, but needs none of its own. */
  look(viewport: DramaCanvasDocument["viewport"]): void {
    this.#canvas = { ...this.#canvas, viewport };
  }

  /** Takes in a project of the host: of the nodes only their runs, since all else is the user's. */
  merge(project: DramaProjectDocument): void {
    this.project = project;
    const runs = new Map(project.canvas?.nodes.map((node) => [node.id, node]));
    const nodes = this.#canvas.nodes.map((node) => {
      const run = runs.get(node.id);
      if (!run) return node;
      const { status, jobId, assetRevisionId, errorMessage } = run;
      return { ...node, status, jobId, assetRevisionId, errorMessage };
    });
    this.#canvas = { ...this.#canvas, nodes };
  }

  /** Returns a function that is true as long as no save has begun or ended since. */
  beforeSaves(): () => boolean {
    const saves = this.#saves;
    return () => saves === this.#saves;
  }

  /** Edits that are made meanwhile stay unsaved. */
  async save(api: ImageCanvasApi): Promise<DramaProjectDocument> {
    const edits = this.#edits;
    this.#saves++;
    try {
      const project = await api.savePromptCorvantaDramaCanvas({ projectId: this.project.id, canvas: this.#canvas });
      this.merge(project);
      if (edits === this.#edits) this.#isDirty = false;
      return project;
    } finally {
      this.#saves++;
    }
  }

  #change(nodes: DramaCanvasNode[]): void {
    this.#canvas = { ...this.#canvas, nodes };
    this.#isDirty = true;
    this.#edits++;
  }
}

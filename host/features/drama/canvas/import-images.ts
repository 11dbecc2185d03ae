/*
 * Turns a canvas node's picture or a finished generation result into an asset revision of a drama
 * project. Both ways first find the project, then get an asset record, and only then call
 * addRevision and schedulePersist, so an unknown project fails before this code changes anything.
 * The canvas way waits for an importer and has to read the host's state again afterwards; the
 * generated way runs without waiting.
 */
import { isAbsolute } from "node:path";
import type { DramaAssetRevision } from "../../../../shared/drama/asset-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { DramaCanvasImportRequest, DramaGeneratedAssetImport } from "../../../../shared/drama/requests.ts";
import { statsOf } from "../../../core/path-identity.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { addRevision } from "../assets/add-revision.ts";
import { assetStorageRoot } from "../assets/asset-store.ts";
import { createPromptCorvantaDramaCanvasImporter } from "../assets/canvas-importer.ts";
import { dramaProject } from "../projects/find-project.ts";

interface ImportedAsset {
  project: DramaProjectDocument;
  asset: DramaAssetRevision;
}

export async function importPromptCorvantaDramaCanvasAsset(
  host: CorvantaBackendHost,
  input: DramaCanvasImportRequest,
): Promise<ImportedAsset & { provenance: { kind: "canvas-node"; canvasProjectId: string; canvasNodeId: string } }> {
  const { projectId, canvasProjectId, canvasNodeId, role } = input;
  requireProject(host, projectId);
  const importer = createPromptCorvantaDramaCanvasImporter({
    initial: host.promptCorvantaDramaCanvasAssets,
    assetStorageRoot: assetStorageRoot(host),
    knownProjectIds: host.promptCorvantaDramaProjects.projects.map(({ id }) => id),
    // Passed as a function, so the importer gets the host's list as it is when it asks, not as it
    // was before the wait.
    getAssetRecords: () => host.promptCorvantaAssets,
  });
  const record = await importer.importNode(input);
  // Looked up again because the project may have been replaced or removed during the await. A
  // revision added to the earlier object could then be lost.
  const project = requireProject(host, projectId);
  // Another import may have ended meanwhile, so only this one's record is added.
  const isKnown = host.promptCorvantaDramaCanvasAssets.some(({ asset }) => asset.id === record.asset.id);
  if (!isKnown) host.promptCorvantaDramaCanvasAssets = [...host.promptCorvantaDramaCanvasAssets, record];

  const provenance = { kind: "canvas-node", canvasProjectId, canvasNodeId } as const;
  let asset = host.promptCorvantaAssets.find(({ id }) => id === record.asset.id);
  if (!asset) {
    // Only a new asset takes its role and source from this request. One already in the host's list
    // is used as it stands.
    asset = { ...record.asset, roles: [role], source: provenance };
    host.promptCorvantaAssets = [...host.promptCorvantaAssets, asset];
  }
  const revision = addRevision(project, asset);
  host.schedulePersist();
  return { project, asset: revision, provenance };
}

export function importPromptCorvantaDramaGeneratedAsset(
  host: CorvantaBackendHost,
  { projectId, sourcePath, role, provider, jobId, ...asset }: DramaGeneratedAssetImport,
): ImportedAsset {
  const project = requireProject(host, projectId);
  // A relative path would depend on the process's working folder, so it is refused with the same
  // message as a missing file.
  if (!isAbsolute(sourcePath) || !statsOf(sourcePath)) throw new Error("生成结果文件不存在");
  const source = { kind: "generated", provider, jobId } as const;
  // The caller's remaining fields are spread first, so the uri, roles and source set here win over
  // them.
  const created = host.createPromptCorvantaAsset({ ...asset, uri: sourcePath, roles: [role], source });
  const revision = addRevision(project, created);
  host.schedulePersist();
  return { project, asset: revision };
}

function requireProject(host: CorvantaBackendHost, projectId: string): DramaProjectDocument {
  const project = dramaProject(host, projectId);
  if (!project) throw new Error(`Drama project not found: ${projectId}`);
  return project;
}

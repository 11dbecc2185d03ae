export interface ImageToUiTarget {
  documentId: string;
  /** Absent for a document of the older layout. */
  revisionId?: string;
}

const uuid = "([0-9a-fA-F]{8}-[0-9a-fA-F]{4}-[1-5][0-9a-fA-F]{3}-[89abAB][0-9a-fA-F]{3}-[0-9a-fA-F]{12})";
const revisionPage = new RegExp(`(?:^|/)artifacts/${uuid}/${uuid}/index\\.html$`);
const olderDocument = new RegExp(`(?:^|/)documents/${uuid}\\.[jJ][sS][oO][nN]$`);

/** The image-to-UI result that is stored at a path; null for any other file. */
export function imageToUiArtifactTarget(path: string): ImageToUiTarget | null {
  const unified = path.replaceAll("\\", "/");
  const [, documentId, revisionId] = revisionPage.exec(unified) ?? olderDocument.exec(unified) ?? [];
  return documentId ? { documentId, ...(revisionId && { revisionId }) } : null;
}

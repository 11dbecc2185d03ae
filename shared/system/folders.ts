/**
 * Names the folders that the application works with, as read-only strings.
 */
export interface ApplicationFolders {
  readonly application: string;
  readonly resources: string;
  readonly documents: string;
  readonly downloads: string;
  readonly temporary: string;
}

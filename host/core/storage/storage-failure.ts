const codes: readonly unknown[] = ["ENOSPC", "EDQUOT", "EIO", "EROFS"];

/** True for an error of a full or failing disk, which says nothing against the work that met it. */
export function isStorageFailure(error: unknown): error is NodeJS.ErrnoException {
  return error instanceof Error && "code" in error && codes.includes(error.code);
}

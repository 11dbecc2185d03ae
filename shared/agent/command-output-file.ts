/**
 * True for the file in which the host keeps the whole of a command's long output for the model. It is recorded like any file
 * that a turn made, but it is nothing that the user asked for.
 */
export const isCommandOutputFile = (path: string): boolean =>
  /[\\/]command-outputs[\\/][\da-f]{64}[\\/][^\\/]+-std(?:out|err)\.txt$/.test(path);

/** The message of whatever was thrown. */
export const errorMessage = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** The words of a failure, without the envelope in which a failure of the host arrives. */
export function errorReason(error: unknown): string {
  const message = errorMessage(error);
  return message.replace(/^Error invoking remote method '[^']*': (?:\w*Error: )?/, "");
}

/** The message of a caught error, without the name of its class. */
export const errorText = (error: unknown): string => (error instanceof Error ? error.message : String(error))

export const errText = (error: unknown): string => (error instanceof Error ? error.message : String(error))

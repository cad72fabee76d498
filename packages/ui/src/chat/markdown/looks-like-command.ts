const MAX_LINES = 5

/** Whether the line looks like a command: without Korean letters, and not ending like a sentence. */
const isCommandLine = (line: string) =>
  !/[\u3131-\ud79d]/.test(line) && /^(?:\$\s+)?[\w./~-]+(?:\s|$)/.test(line) && !/[.:!?]$/.test(line)

/** Whether a block that names no language is meant for a shell, and not prose or output. */
export const looksLikeCommand = (code: string): boolean => {
  const lines = code.split('\n').flatMap((line) => line.trim() || [])
  return lines.length > 0 && lines.length <= MAX_LINES && lines.every(isCommandLine)
}

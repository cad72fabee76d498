export interface PopupAnswer {
  /** Null when the person has not answered. */
  approve: boolean | null
  note?: string
}

/** Formats the person's answer for the daemon, which reads it from the helper's output. */
export const answerText = (
  { approve, note = '' }: PopupAnswer,
  request: string,
  question: string,
  platform: NodeJS.Platform,
): string => {
  if (approve === null) return ''
  // On macOS and Windows the daemon also expects the lengths of both texts.
  const lengths =
    platform === 'darwin' || platform === 'win32' ? [[...request].length, [...question].length] : []
  return `${[approve ? 'approve' : 'deny', ...lengths, note.replace(/\r\n|[\r\n]/g, ' ')].join('\n')}\n`
}

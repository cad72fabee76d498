/** A run of lines that is not read as Markdown. */
export interface PlainText {
  written: string
  continuesPrevious: boolean
}

/** Splits a text into groups of whole lines. Only very long lines are cut. */
export const splitPlainText = (text: string): PlainText[] =>
  (text.trimEnd().match(/[\s\S]{1,2500}(?:\n|$)|[\s\S]{1,2500}(?: |$)|[\s\S]{1,2500}/g) ?? []).map(
    (written, at) => ({
      written: written.replace(/\n$/, ''),
      continuesPrevious: at > 0,
    }),
  )

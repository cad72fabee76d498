/** A run of lines that is not read as Markdown. */
export interface Written {
  written: string
  /** It follows on the piece before it. */
  goesOn: boolean
}

/** Runs of whole lines, as far as these are not very long themselves. */
export const asWritten = (text: string): Written[] =>
  (text.trimEnd().match(/[\s\S]{1,2500}(?:\n|$)|[\s\S]{1,2500}(?: |$)|[\s\S]{1,2500}/g) ?? []).map(
    (written, at) => ({
      written: written.replace(/\n$/, ''),
      goesOn: at > 0,
    }),
  )

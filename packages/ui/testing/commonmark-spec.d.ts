declare module 'commonmark-spec' {
  /** A tab stands in them as "→". */
  export const tests: { markdown: string }[]
}

const INTERP =
  /^(?:node|nodejs|deno|bun|python[\d.]*|ruby|perl|php|bash|sh|zsh|dash|ksh|fish|osascript|pwsh|powershell)(?:\.exe)?$/i
const INLINE = /^(?:-[epr]|-c\S*|--eval|--print|-Command|-EncodedCommand|-enc|--command)$/

/**
 * Whether an interpreter gets its code as an argument. Only a hint on the card, since forms such as "-lc" are not
 * recognized.
 */
export const runsInlineCode = ([program = '', ...args]: readonly string[]): boolean =>
  INTERP.test(program.split(/[/\\]/).at(-1) ?? '') && args.some((arg) => INLINE.test(arg))

const INTERP =
  /^(?:node|nodejs|deno|bun|python[\d.]*|ruby|perl|php|bash|sh|zsh|dash|ksh|fish|osascript|pwsh|powershell)(?:\.exe)?$/i
const INLINE = /^(?:-[epr]|-c\S*|--eval|--print|-Command|-EncodedCommand|-enc|--command)$/

/** Whether an interpreter gets its code in an argument. Only a hint for the card: "-lc" and the like slip through. */
export const runsInlineCode = ([program = '', ...args]: readonly string[]): boolean =>
  INTERP.test(program.split(/[/\\]/).at(-1) ?? '') && args.some((arg) => INLINE.test(arg))

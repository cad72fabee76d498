import { runsAgentProgram } from './agent-programs'
import { bashPieceIsAuto } from './bash-allow'
import { dropHarmlessRedirects, type Piece, readPieces } from './shell-words'

/** Commands that no rule allows for good. */
const NEVER_RULE = new Set(
  (
    'rm rmdir sudo su doas dd mkfs shutdown reboot eval exec sh bash zsh fish pwsh powershell cmd xargs env ' +
    'chmod chown kill pkill killall del format'
  ).split(' '),
)

/** Options that overwrite or delete; they need the person's word each time. */
const NEVER_COVERED = /^(?:(?:--force|--force-with-lease|--hard|--delete)(?:=|$)|(?:-f|-rf|-fr|-D)$)/
/** The same for git, which takes them joined and shortened, and a "+" for a forced push. */
const GIT_NEVER_COVERED = /^(?:-[a-zA-Z]*[fD]|--(?:forc|ha|del?$|dele)|\+)/

const asksEachTime = (piece: Piece): boolean => {
  const isGit = piece[0]?.text === 'git'
  return (
    runsAgentProgram(piece) ||
    piece.some(
      ({ text, mayBeOption }) =>
        mayBeOption || NEVER_COVERED.test(text) || (isGit && GIT_NEVER_COVERED.test(text)),
    )
  )
}

/** Whether a remembered rule allows the piece: the rule is the beginning of it, word by word. */
const ruleCovers = (piece: Piece, rules: readonly string[]): boolean =>
  !asksEachTime(piece) &&
  rules.some((rule) => rule.split(' ').every((word, index) => word === piece[index]?.text))

/** Whether a command may run unasked although the person wants to be asked for everything that acts. */
export const bashIsAuto = (command: string, rules: readonly string[]): boolean =>
  readPieces(dropHarmlessRedirects(command))?.every(
    (piece) => bashPieceIsAuto(piece) || ruleCovers(piece, rules),
  ) ?? false

/** The rule that the always-allow choice on the command's card would remember; null when it can have none. */
export const commandRule = (command: string): string | null => {
  const acting = readPieces(dropHarmlessRedirects(command))?.filter((piece) => !bashPieceIsAuto(piece)) ?? []
  const [piece = []] = acting
  const [first, second] = piece
  if (!first || acting.length > 1 || asksEachTime(piece)) return null
  if (NEVER_RULE.has(first.text) || !/^[\w.@+-]+$/.test(first.text)) return null
  return second && /^[a-z][a-z0-9:_-]*$/.test(second.text) ? `${first.text} ${second.text}` : first.text
}

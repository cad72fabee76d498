import { runsAgentProgram } from './agent-programs'
import { bashPieceIsAuto } from './bash-allow'
import { bashStillAsks } from './bash-still-asks'
import { programName, unwrap } from './expand-line'
import { PROJECT_CHECKS } from './project-checks'
import { namesFiles, namesPaths, type Piece, readPieces, type Word } from './shell-words'

/** Commands that "always allow" never covers. */
const NEVER_RULE = new Set(
  (
    'rm rmdir sudo su doas dd mkfs shutdown reboot eval exec sh bash zsh fish pwsh powershell cmd xargs env ' +
    'chmod chown kill pkill killall del format'
  ).split(' '),
)

/** Options that overwrite or delete. They need consent each time. */
const NEVER_COVERED = /^(?:(?:--force|--force-with-lease|--hard|--delete)(?:=|$)|(?:-f|-rf|-fr|-D)$)/
/** The same for git, which accepts joined and shortened options, and "+" for a forced push. */
const GIT_NEVER_COVERED = /^(?:-[a-zA-Z\d]*[fD]|--(?:forc|ha|del?$|dele)|\+)/
/** Other ways to delete something on the remote with a push, besides "--delete". */
const PUSH_DELETES = /^(?:-[a-zA-Z]*d|--pru|:.)/

/** Actions of "find" that run, delete or write something. */
const FIND_ACTS = /^-(?:exec(?:dir)?|ok(?:dir)?|delete|fprint[0f]?|fls)$/

/** Removes a leading "time" or "timeout 30". */
const withoutTimer = (words: Word[]): Word[] => {
  const [first, second] = words.map(({ text }) => text)
  const skips = first === 'timeout' && /^\d+[smhd]?$/.test(second ?? '') ? 2 : first === 'time' ? 1 : 0
  const rest = words.slice(skips)
  return skips === 0 || rest[0]?.text.startsWith('-') ? words : withoutTimer(rest)
}

/** The words that a rule is compared with. For git, "-C folder" is left out. */
const ruleWords = ({ words }: Piece): Word[] =>
  words[0]?.text === 'git' && words[1]?.text === '-C' ? [words[0], ...words.slice(3)] : words

const isKnown = (word: Word): boolean => word.final || (namesFiles(word) && namesPaths(word))

const asksEachTime = (piece: Piece): boolean => {
  const { words, after, source } = piece
  const program = programName(unwrap(words)[0]?.text ?? '')
  const subcommand = program === 'git' ? ruleWords(piece)[1]?.text : undefined
  return (
    // A rule "nice" would allow any command, and a rule "git" any setting: git -c alias.x=!rm x.
    program !== programName(words[0]?.text ?? '') ||
    subcommand?.startsWith('-') ||
    (subcommand === 'push' && words.some(({ text }) => PUSH_DELETES.test(text))) ||
    (program === 'find' && words.some(({ text }) => FIND_ACTS.test(text))) ||
    runsAgentProgram(piece) ||
    !words.every(isKnown) ||
    words.some(
      ({ text }) => NEVER_COVERED.test(text) || (program === 'git' && GIT_NEVER_COVERED.test(text)),
    ) ||
    bashStillAsks(after + source)
  )
}

/** Whether a remembered rule allows the command: its words must begin with those of the rule. */
const ruleCovers = (piece: Piece, rules: readonly string[]): boolean =>
  rules.some((rule) => rule.split(' ').every((word, index) => word === ruleWords(piece)[index]?.text)) &&
  !asksEachTime(piece)

const SHELL = /^(?:(?:\/usr)?\/bin\/)?(?:ba|z)?sh$/

/** The commands of a line. If the line only passes a script to a shell, as Codex always does, those of the script. */
const piecesOf = (command: string): Piece[] | null => {
  const pieces = readPieces(command)
  const [shell, flag, script, ...more] = pieces?.length === 1 ? (pieces[0]?.words ?? []) : []
  const isHandedOn = script?.final && more.length === 0 && /^-l?c$/.test(flag?.text ?? '')
  const own = isHandedOn && SHELL.test(shell?.text ?? '') ? readPieces(script.text) : pieces
  return own?.map((piece) => ({ ...piece, words: withoutTimer(piece.words) })) ?? null
}

/** Whether a command may run without asking in mode "ask". */
export const bashIsAuto = (command: string, rules: readonly string[]): boolean =>
  piecesOf(command)?.every((piece) => bashPieceIsAuto(piece) || ruleCovers(piece, rules)) ?? false

/**
 * Whether a command only reads what is on this PC. Builds and tests do not count: they run code that the agent may just
 * have written, which could send data anywhere.
 */
export const bashOnlyLooks = (command: string): boolean =>
  piecesOf(command)?.every(
    (piece) =>
      bashPieceIsAuto(piece) && !PROJECT_CHECKS.some(([program]) => program === piece.words[0]?.text),
  ) ?? false

/** The rule that "always allow" on the command's card would store; null if there can be none. */
export const commandRule = (command: string): string | null => {
  const acting = piecesOf(command)?.filter((piece) => !bashPieceIsAuto(piece)) ?? []
  const [piece] = acting
  const [first, second] = piece ? ruleWords(piece) : []
  if (!piece || !first || acting.length > 1 || asksEachTime(piece)) return null
  if (NEVER_RULE.has(first.text) || !/^[\w.@+-]+$/.test(first.text)) return null
  return second && /^[a-z][a-z0-9:_-]*$/.test(second.text) ? `${first.text} ${second.text}` : first.text
}

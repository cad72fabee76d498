/*
 * Builds the one text that asks the AI for changes to a project's rules, skills and tools:
 * instructions, an example answer, the lessons, then a snapshot of the current files. The files
 * are read anew at each call and nothing is written. `runEvolve` hands the result to `ask` with
 * the project as working folder, and `parseDraft` reads the answer, so the keys in the example
 * must stay those that `draftOf` picks out.
 */
import { cut } from '../../core'
import { namesIn, type PendingLesson, readIn } from '../../lessons'
import { AGENTS_MD, CLAUDE_MD } from './file-classes'
import { DIFF_CHARS, RULE_EDIT_CHARS, RULES_MAX_CHARS } from './limits'

/**
 * Limits the snapshot alone; the instructions and the lessons are not shortened here.
 */
const SNAPSHOT_CHARS = 24_000
/**
 * These are shown with their text. A config that does not exist leaves no heading, so listing
 * several possible names costs nothing.
 */
const CONFIGS = [
  '.claude/settings.json',
  '.oxlintrc.json',
  'eslint.config.js',
  'eslint.config.mjs',
  'eslint.config.cjs',
]
/**
 * Only the names in these folders are listed, to keep the snapshot small. The AI can open a file
 * itself, since it is asked with the project as working folder.
 */
const LISTED_FOLDERS = ['.claude/hooks', '.claude/commands', 'scripts', 'lint']

/** The project's current rules, skills and tools. */
const snapshot = (dir: string): string => {
  // An entry without a SKILL.md gives a null body below and so drops out.
  const skills = namesIn(dir, '.claude/skills').map((name) => `.claude/skills/${name}/SKILL.md`)
  // A null body means "leave this section out". The two rules files get a placeholder instead, so
  // the AI sees that they are missing and can create them with an empty `find`. An empty folder
  // joins to '', which `|| null` turns into a dropped section, while an existing but empty file
  // keeps its heading.
  const sections = [
    ...[AGENTS_MD, CLAUDE_MD].map((file) => [file, readIn(dir, file) ?? '(없음)']),
    ...[...skills, ...CONFIGS].map((file) => [file, readIn(dir, file)]),
    ...LISTED_FOLDERS.map((folder) => [
      `${folder}/ (read a file if you need it)`,
      namesIn(dir, folder).join('\n') || null,
    ]),
  ]
  const text = sections
    .flatMap(([heading, body]) => (body === null ? [] : `## ${heading}\n${body}`))
    .join('\n\n')
  // The cut takes from the end, so the order of the sections is a ranking: folder lists go first,
  // the rules files last. The marker tells the AI that the text is incomplete.
  return text.length > SNAPSHOT_CHARS ? `${cut(text, SNAPSHOT_CHARS)}\n…(잘림)` : text
}

/**
 * The keys that both kinds of change share. Lessons must be given by file name, as in the "###"
 * headings of the prompt, because `proposals` ignores names it does not know.
 */
const COMMON = {
  title: "<one line, the person's language>",
  why: '<what repeated and what the change does, 1-3 lines>',
  lessons: ['<lesson file names this rule rests on>'],
}
/**
 * One change of each shape. `draftOf` takes `find` and `replace` only as a pair, so an answer with
 * just one of them is lost.
 */
const EXAMPLE = {
  changes: [
    { ...COMMON, file: AGENTS_MD, find: '<exact current text>', replace: '<new text>' },
    { ...COMMON, file: '.claude/skills/<lowercase-name>/SKILL.md', content: '<the WHOLE skill file>' },
  ],
}

/**
 * The "at least 2 lessons" in the text is written out by hand and has to follow `MIN_LESSONS`.
 */
export const prompt = (dir: string, lessons: readonly PendingLesson[]): string => {
  const length = (file: string) => readIn(dir, file)?.length ?? 0
  // These rules are only requests to the AI. Each change is checked again by `resolve`, so a rule
  // changed there must be changed here too, or good lessons are spent on proposals that get
  // refused.
  return `You maintain this project's agent harness: the rules and skills that Claude Code sessions here read. Below are lessons that earlier sessions recorded (each with cue, lesson, evidence and suggest) and the current rule files. You may read files in this folder. Change nothing.

Group the lessons that say the same thing. Only a group of at least 2 lessons is worth a change. Each change is one rule or one skill, and is written without a person checking it first. Prefer a check to prose: text an agent reads can be skipped or go stale, a check runs every time. For each group take the first that fits:
1. Can a test or a lint rule catch it? The lint config is .oxlintrc.json or eslint.config.*, the project's own rules are in lint/.
2. Can a hook, slash command or script do or guard the step?
3. Only then a rule in AGENTS.md or a skill. Say in "why" why no check can catch it.
Remove prose that an existing check covers, by an AGENTS.md edit with an empty "replace", but not in the run that proposes the check.

Rule files: a short project-wide rule goes into AGENTS.md, or into CLAUDE.md when CLAUDE.md exists without "@AGENTS.md". Give it as an edit. "find" is text that occurs exactly once in the file now (whole lines). "replace" takes its place: the line plus the new rule, a rewritten rule, or empty to remove it. An empty "find" appends at the end, or creates the file. One rule per change, at most ${RULE_EDIT_CHARS} characters. A rules file must stay under ${RULES_MAX_CHARS} characters; now AGENTS.md has ${length(AGENTS_MD)} and CLAUDE.md has ${length(CLAUDE_MD)}.

Skills: a procedure for some situations goes into .claude/skills/<lowercase-name>/SKILL.md, written whole in "content". It starts with a front matter of only the keys name and description, each on one line. No other keys, no multi-line values, and no "!" right before or after a backquote. One change per skill file.

Checks and guards that run by themselves: a test beside the code, named <name>.test. with ts, tsx, mts, js or mjs; a lint rule or config; a hook in .claude/hooks/, wired in .claude/settings.json; a slash command .claude/commands/<name>.md; or a script (scripts/, or the "scripts" of package.json). Each goes on a card that the person approves. Change an existing file by an edit, and write a new one whole. In .claude/settings.json only "hooks" may change, in package.json only "scripts". A hook has exactly this shape, where "matcher" and "timeout" (in seconds) are optional: {"hooks": {"<Claude Code hook event name>": [{"matcher": "<text>", "hooks": [{"type": "command", "command": "<command>", "timeout": 30}]}]}}. Keep the whole change under ${DIFF_CHARS} characters.

How to write: an operation that can be applied and checked, with its reason and a short concrete example from the evidence. Examples make agents follow a rule far more than the rule alone. Keep the file's existing style and language. Remove or merge rules that the lessons show to be redundant or wrong. Never write anything that sends or fetches data over the network, loosens permissions or skips checks, nor secrets, names, e-mail addresses or absolute paths. If nothing is worth changing, answer with an empty list.

Answer with only a JSON object in a fenced block marked json. Each change has either "find" with "replace", or "content":
\`\`\`json
${JSON.stringify(EXAMPLE, null, 2)}
\`\`\`

# LESSONS
${lessons.map(({ name, text }) => `### ${name}\n${text}`).join('\n\n')}

# CURRENT RULE FILES
${snapshot(dir)}
`
}

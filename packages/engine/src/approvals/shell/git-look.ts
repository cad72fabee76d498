import type { Word } from './read-commands'
import { anyOf, firstIs, harmless, operandsAre, type Reading, type Test } from './read-options'
import { readGitGrep } from './search-options'

const DIFF_OPTIONS = `-p -u -s -z -w -b -a -R -W -D -U=? -M=? -C=? -B=? -S= -G= -I= --patch --no-patch --unified=? --raw
  --patch-with-stat --stat=? --stat-width= --stat-count= --numstat --shortstat --dirstat=? --summary --compact-summary
  --name-only --name-status --check --color=? --no-color --color-words=? --color-moved=? --color-moved-ws= --word-diff=?
  --word-diff-regex= --minimal --patience --histogram --diff-algorithm= --diff-filter= --find-renames=? --find-copies=?
  --find-copies-harder --no-renames --full-index --binary --abbrev=? --relative=? --text --ignore-all-space
  --ignore-space-change --ignore-space-at-eol --ignore-cr-at-eol --ignore-blank-lines --ignore-submodules=?
  --submodule=? --function-context --inter-hunk-context= --exit-code --quiet --no-ext-diff --no-textconv --no-prefix
  --src-prefix= --dst-prefix= --pickaxe-all --pickaxe-regex`

/** Options that select commits. */
const COMMIT_OPTIONS = `--all --branches=? --tags=? --remotes=? --glob= --exclude= --not --max-count= --skip= --since=
  --after= --until= --before= --author= --committer= --grep= --all-match --invert-grep --regexp-ignore-case
  --extended-regexp --fixed-strings --perl-regexp --merges --no-merges --min-parents=? --max-parents=? --first-parent
  --left-right --left-only --right-only --cherry --cherry-pick --cherry-mark --boundary --ancestry-path=? --full-history
  --simplify-by-decoration --simplify-merges --date-order --author-date-order --topo-order --reverse --no-walk=?
  --format=? --pretty=? --date= --reflog --merge`

const LOG_OPTIONS = `${DIFF_OPTIONS} ${COMMIT_OPTIONS} -n= -L= -i -E -F -P -g -m -c -r -t -q --oneline --graph
  --decorate=? --no-decorate --decorate-refs= --abbrev-commit --no-abbrev-commit --no-abbrev --relative-date --follow
  --parents --children --source --walk-reflogs --cc --diff-merges= --remerge-diff --full-diff --root --notes=? --no-notes
  --no-show-signature --use-mailmap --mailmap --encoding= --count`

const COUNT = /^-\d+$/
const NAME = /^\w[\w./@-]*$/

/** Some subcommands pass their arguments on without the "--", so a word after it could become an option. */
const noOptionAfterDashes = ({ rest }: Reading<Word>) => rest.every(({ text }) => !text.startsWith('-'))
const readsOnly = (options: string, also?: RegExp): Test => harmless({ options, also }, noOptionAfterDashes)

const readsHistory = (operand: RegExp): Test =>
  harmless({ options: LOG_OPTIONS, also: COUNT }, operandsAre(operand))

const LISTING = {
  options: '--all --list --show-current --get --get-all --contains --merged -a -r -v -vv -l',
  style: 'words',
} as const
const lists = harmless(LISTING, operandsAre(/^[^-]/))
const noArguments: Test = (args) => args.length === 0

const SUBCOMMANDS = new Map<string, Test>([
  ['log', readsOnly(LOG_OPTIONS, COUNT)],
  ['show', readsOnly(LOG_OPTIONS, COUNT)],
  [
    'diff',
    readsOnly(`${DIFF_OPTIONS} -r --cached --staged --merge-base --no-index --cc --ours --theirs --base`),
  ],
  ['shortlog', readsOnly(`${COMMIT_OPTIONS} -s -n -e -c -w=? --summary --numbered --email --group=`, COUNT)],
  [
    'status',
    readsOnly(`-s -b -v -z -u=? --short --branch --long --verbose --porcelain=? --show-stash --untracked-files=? --ignored=?
      --ignore-submodules=? --ahead-behind --no-ahead-behind --renames --no-renames --column=? --no-column`),
  ],
  [
    'rev-parse',
    readsOnly(`-q --quiet --verify --short=? --abbrev-ref=? --symbolic --symbolic-full-name --all --branches=? --tags=?
      --remotes=? --show-toplevel --show-prefix --show-cdup --show-superproject-working-tree --show-object-format=?
      --git-dir --git-common-dir --absolute-git-dir --git-path= --path-format=? --is-inside-work-tree
      --is-inside-git-dir --is-bare-repository --is-shallow-repository`),
  ],
  [
    'ls-files',
    readsOnly(`-c -d -m -o -i -s -u -k -t -v -z -x= --cached --deleted --modified --others --ignored --stage --unmerged
      --killed --directory --no-empty-directory --eol --exclude= --exclude-standard --error-unmatch --full-name
      --recurse-submodules --deduplicate --abbrev=? --format=`),
  ],
  [
    'blame',
    readsOnly(`-L= -b -l -t -p -f -n -s -e -w -c -M=? -C=? --root --porcelain --line-porcelain --incremental --show-name
      --show-number --show-email --show-stats --date= --since= --abbrev=? --ignore-rev= --first-parent --color-lines
      --color-by-age`),
  ],
  [
    'describe',
    readsOnly(`--all --tags --contains --abbrev=? --candidates= --exact-match --long --match= --exclude= --always
      --first-parent --dirty=? --broken=?`),
  ],
  ['grep', harmless(readGitGrep)],
  ['reflog', readsHistory(/^(?!(?:expire|delete|drop|write)$)[^-]/)],
  // Plain names only: "main:main" or "+main" would overwrite the person's branches.
  [
    'fetch',
    harmless(
      { options: '-a -p -q -t -v --all --prune --tags --no-tags --quiet --verbose --dry-run --progress' },
      operandsAre(NAME),
    ),
  ],
  ['branch', harmless(LISTING, operandsAre(NAME, 0))],
  [
    'remote',
    anyOf(
      noArguments,
      firstIs('-v', noArguments),
      firstIs('show get-url', harmless({ options: '-n --push --all' }, operandsAre(NAME))),
    ),
  ],
  [
    'stash',
    firstIs('list show', anyOf(readsHistory(/^[^-]/), firstIs('--include-untracked', readsHistory(/^[^-]/)))),
  ],
  // Only a leading flag counts. After another word, git may read a flag such as "-l" as a value to store.
  ['tag', anyOf(noArguments, firstIs('-l --list', harmless(LISTING, noOptionAfterDashes)))],
  ['config', firstIs('--get --get-all --list -l', lists)],
])

/** Whether git with these arguments only reads, or fetches without changing the person's branches. */
export const gitLook: Test = (args) => {
  const [subcommand, ...rest] = args[0]?.text === '--no-pager' ? args.slice(1) : args
  return subcommand?.exact === true && (SUBCOMMANDS.get(subcommand.text)?.(rest) ?? false)
}

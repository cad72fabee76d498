import { printsSecret } from '../secret-holders'
import { gitLook } from './git-look'
import { PROJECT_CHECKS } from './project-checks'
import { type Command, namesFiles, namesPaths, type Word } from './read-commands'
import { always, firstIs, forNames, harmless, operandsAre, type Reading, type Test } from './read-options'
import { readGrep, readJq, readRg, readSed, SED_OPTIONS } from './search-options'

const wordSet = (list: string) => new Set(list.split(/\s+/))

const FIND_FLAGS =
  wordSet(`-H -L -P -E -x -s -a -and -o -or -not -depth -xdev -mount -follow -daystart -noleaf -empty
  -true -false -readable -writable -executable -nouser -nogroup -print -print0 -ls -prune -quit --version --help`)
const FIND_TESTS =
  wordSet(`-name -iname -path -ipath -wholename -iwholename -lname -ilname -regex -iregex -regextype
  -type -xtype -maxdepth -mindepth -size -perm -user -group -uid -gid -links -inum -samefile -fstype -newer -anewer
  -cnewer -newermt -newerat -newerct -mtime -atime -ctime -mmin -amin -cmin -printf`)

/**
 * Allows "find" unless a word could be an action such as "-delete". A pattern that matches nothing may vanish and shift
 * the other words, so even a value such as "-7" is checked.
 */
const harmlessFind: Test = (args) =>
  args.every((word, index) => {
    const { text, exact } = word
    // An unquoted "*.ts" can only become names that end in ".ts", so never an action of "find" such as "-delete".
    if (!exact) return namesFiles(word) || namesPaths(word)
    if (!text.startsWith('-') || FIND_FLAGS.has(text) || FIND_TESTS.has(text)) return true
    return FIND_TESTS.has(args[index - 1]?.text ?? '') && /^-(?:\d|[ugoa]+[=+])/.test(text)
  })

/**
 * grep itself has no dangerous option, so "grep x *" is allowed. But Claude's shell replaces grep by a program with
 * more options, so a list in braces must not expand to an option.
 */
const harmlessGrep: Test = (args) =>
  readGrep(args).known && args.every(({ text, parts }) => parts[0]?.kind !== 'brace' || !/[{,}]-/.test(text))

// Matches a sed script that can only print: the commands p, = and q with line numbers and /patterns/. In any order
// these characters contain no other command.
const PRINTING_SCRIPT = /^(?:[\s\d;,!~+{}$p=q]|\/(?:[^/\\\n]|\\.)*\/[IM]?)*$/

const sedScriptsOnlyPrint = ({ options, operands, rest }: Reading<Word>): boolean => {
  const given = options
    .filter(({ name }) => name === '-e')
    .map(({ value = '' }) => ({ text: value, exact: true }))
  const scripts = given.length > 0 ? given : [...operands, ...rest].slice(0, 1)
  return scripts.every(({ text, exact }) => exact && PRINTING_SCRIPT.test(text))
}

/**
 * Some versions of sed accept options after an operand and others do not, so they may take different words for the
 * script. It must only print in both cases.
 */
const harmlessSed = harmless(
  readSed,
  (reading) => sedScriptsOnlyPrint(reading) && reading.options.some(({ name }) => name === '-n'),
)
const sedPrintsInOrder = harmless({ options: SED_OPTIONS, inOrder: true }, sedScriptsOnlyPrint)

const NUMBER = /^[-+]?\d+(?:\.\d+)?$/
const COMPARES_NUMBERS = /^-(?:eq|ne|lt|le|gt|ge)$/

/**
 * Refuses conditions with which the shell could run a command: it evaluates the word after "-v" or "-t" as an
 * expression, and some shells also those around "-eq".
 */
const harmlessCondition: Test = (args) =>
  args.every(({ text, exact }, index) => {
    if (!exact) return false
    if (!COMPARES_NUMBERS.test(text))
      return /^(?!-.)|^-(?:[abcdefghknoprsuwxzGLOS]|nt|ot|ef|\d+)$/s.test(text)
    return [args[index - 1], args[index + 1]].every((side) => NUMBER.test(side?.text ?? ''))
  })

/**
 * A harmless part of a printf format: plain text, an escape that cannot produce a "%", or a conversion. "%n" would set
 * a variable such as PATH.
 */
const FORMAT_PART =
  /[^%\\]+|\\(?:[abefnrtv\\"']|033|x1[bB]|0(?!\d))|%%|%[-+ #0]*(?:[1-9]\d*)?(?:\.\d*)?([sbqcdiouxXeEfFgG])/gy

/**
 * A value for a number, as in %d, must be a number itself: zsh evaluates it as an expression, which can run commands.
 */
const harmlessPrintf: Test = (args) => {
  const texts = args.map(({ text }) => text)
  const [format, ...values] = texts[0] === '--' ? texts.slice(1) : texts
  if (format === undefined || /^-(?!-$)/.test(texts[0] ?? '') || !args.every(({ exact }) => exact))
    return false
  const parts = [...format.matchAll(FORMAT_PART)]
  const conversions = parts.flatMap(([, conversion]) => conversion ?? [])
  return (
    parts.map(([part]) => part).join('') === format &&
    values.every(
      (value, index) => /[sbqc]/.test(conversions[index % conversions.length] ?? 's') || NUMBER.test(value),
    )
  )
}

/**
 * Allows a single operand, since "uniq" and "xxd" write to their second one. Some versions read even "-x" as that
 * operand.
 */
const oneInput = operandsAre(/^/, 1)

const UNIQ = harmless(
  { options: '-c -d -D -u -i -z -f= -s= -w= --count --repeated --unique --ignore-case', inOrder: true },
  oneInput,
)

const XXD = harmless(
  {
    options: '-a -b -C -d -E -e -i -p -ps -plain -r -u -c= -cols= -g= -l= -len= -o= -s= -seek=',
    also: /^-[cglos]\d+$/,
    dashValues: '-s -seek',
    style: 'words',
    inOrder: true,
  },
  // The rules read "-l=1" as "-l 1", but xxd does not.
  (reading) => oneInput(reading) && reading.options.every(({ word }) => !word.text.includes('=')),
)

const SORT = harmless({
  options: `-b -d -f -g -i -M -h -n -R -r -V -c -C -m -s -u -z -k= -t= -S= --ignore-leading-blanks --dictionary-order
    --ignore-case --general-numeric-sort --month-sort --human-numeric-sort --numeric-sort --random-sort --reverse
    --version-sort --check=? --merge --stable --unique --zero-terminated --key= --field-separator= --sort= --parallel=`,
})

const TREE = harmless({
  options: `-a -d -l -f -x -i -q -N -Q -p -u -g -s -h -D -F -v -t -c -U -r -n -C -A -S -J -X -L= -I= -P= --gitignore
    --ignore-case --matchdirs --prune --noreport --dirsfirst --filesfirst --du --si --inodes --charset= --filelimit=
    --sort= --timefmt= --version --help`,
  also: /^-L\d+$/,
  style: 'detached',
})

const FILE = harmless({
  options: `-b -i -I -L -h -k -N -r -s -0 -v -E --brief --mime --mime-type --mime-encoding --extension --dereference
    --no-dereference --keep-going --version`,
})

/** An operand that is not a format would set the clock. */
const DATE = harmless(
  {
    options:
      '-u -R -j -I=? -d= -r= -v= --utc --universal --date= --reference= --iso-8601=? --rfc-3339= --rfc-email',
    dashValues: '-d -v --date',
  },
  operandsAre(/^\+/),
)

const HOSTNAME = harmless(
  { options: '-a -A -d -f -i -I -s --fqdn --long --short --domain --ip-address --all-ip-addresses' },
  operandsAre(/^/, 0),
)

/** lsof also has options that begin with "+". */
const LSOF = harmless(
  { options: '-a -b -l -n -P -R -t -U -V -w -c= -d= -p= -u= -i=? -s=? -F=?', values: { '-F': /^[a-z0]+$/ } },
  ({ operands, rest }) =>
    [...operands, ...rest].every(({ text }) => /^(?!\+)|^\+(?:[Dd]|[cL]\d*)$/.test(text)),
)

const harmlessPs: Test = (args) =>
  args.every(
    ({ text, exact }, index) =>
      exact || (/^-[a-z]*[pCuU]$/.test(args[index - 1]?.text ?? '') && /^\$(?:[$!]|\w+)$/.test(text)),
  ) && !printsSecret(['ps', ...args.map(({ text }) => text)])

/** A filter with "$ENV" or "env" prints the agent's environment. In other places "env" is a field name or text. */
const JQ_SHOWS_ENVIRONMENT = /\$ENV\b|(?<![\w.$"])env\b(?!\s*:)/

/** A filter from a file is not checked, so it is not allowed. */
const harmlessJq: Test = (args) => {
  const { known, operands, rest } = readJq(args)
  const filters = known ? [...operands, ...rest].slice(0, 1) : args
  return (
    !filters.some(({ text }) => JQ_SHOWS_ENVIRONMENT.test(text)) &&
    !args.some(({ text }) => /^-[a-zA-Z]*f|^--from/.test(text))
  )
}

const GH_LOOK = 'view list status checks diff'
const GH = harmless({
  options: `-R= -L= -s= -A= -a= -l= -S= -B= -H= -q= -t= -b= -u= -e= -j= -c -d -v --repo= --limit= --state= --status=
    --author= --assignee= --mention= --label= --milestone= --search= --base= --head= --draft --json= --jq= --template=
    --comments --branch= --user= --event= --workflow= --commit= --created= --job= --attempt= --log --log-failed --verbose
    --exit-status --name-only --patch --color= --required --watch --fail-fast --interval= --all --language= --topic=
    --visibility= --source --fork --archived --no-archived --help`,
  // No joined options such as "-aw": a letter may take a value in one subcommand and not in another, where "w" would
  // open the browser.
  also: /^-L\d+$/,
  style: 'detached',
})

const GRAPHIFY_LOOK = 'query affected explain path --version'

const version = (flags: string): Test => firstIs(flags, (args) => args.length === 0)

/** Commands that need no consent, some of them only with harmless options. */
const BASH_ALLOW = new Map<string, Test>([
  ...forNames(
    `ls dir pwd cat head tail wc echo which where diff stat du df whoami cd realpath dirname basename readlink
    uname id true false cut tr nl column od type shasum md5 md5sum sha256sum cmp comm expand expr fmt fold free groups
    nproc paste pgrep rev seq sleep tac uptime`,
    always,
  ),
  ['command', firstIs('-v')],
  ['printf', harmlessPrintf],
  ['test', harmlessCondition],
  ['[', (args) => args.at(-1)?.text === ']' && harmlessCondition(args.slice(0, -1))],
  ['ps', harmlessPs],
  ['jq', harmlessJq],
  ['lsof', LSOF],
  ...forNames('grep egrep fgrep', harmlessGrep),
  ['rg', harmless(readRg)],
  ['tree', TREE],
  ['sort', SORT],
  ['file', FILE],
  ['uniq', UNIQ],
  ['xxd', XXD],
  ['date', DATE],
  ['hostname', HOSTNAME],
  ['find', harmlessFind],
  ['sed', (args) => harmlessSed(args) && sedPrintsInOrder(args)],
  ['git', gitLook],
  ['gh', firstIs('pr issue run repo', firstIs(GH_LOOK, GH))],
  ...PROJECT_CHECKS,
  ['plaud', firstIs('recent today files search file transcript summary me')],
  ['graphify', firstIs(GRAPHIFY_LOOK)],
  // "python -v" does not print the version. It runs the code from its input.
  ...forNames('python python3', version('--version -V')),
  ...forNames('node deno java ruby', version('--version -v -V')),
])

/** Whether a command needs no consent in mode "ask". */
export const bashPieceIsAuto = ({ words: [program, ...args] }: Command): boolean =>
  program?.exact === true && (BASH_ALLOW.get(program.text)?.(args) ?? false)

import { printsSecret } from '../secret-holders'
import { gitLook } from './git-look'
import { PROJECT_CHECKS } from './project-checks'
import { always, firstIs, harmless, names, operandsAre, type Reading, type Test } from './read-options'
import { readGrep, readJq, readRg, readSed, SED_OPTIONS } from './search-options'
import { namesFiles, namesPaths, type Piece, type Word } from './shell-words'

const wordSet = (list: string) => new Set(list.split(/\s+/))

const FIND_FLAGS =
  wordSet(`-H -L -P -E -x -s -a -and -o -or -not -depth -xdev -mount -follow -daystart -noleaf -empty
  -true -false -readable -writable -executable -nouser -nogroup -print -print0 -ls -prune -quit --version --help`)
const FIND_TESTS =
  wordSet(`-name -iname -path -ipath -wholename -iwholename -lname -ilname -regex -iregex -regextype
  -type -xtype -maxdepth -mindepth -size -perm -user -group -uid -gid -links -inum -samefile -fstype -newer -anewer
  -cnewer -newermt -newerat -newerct -mtime -atime -ctime -mmin -amin -cmin -printf`)

/** No word can be an action, even where an empty pattern moves the words up: values such as "-7" are no actions. */
const finds: Test = (args) =>
  args.every((word, index) => {
    const { text, final } = word
    // An unquoted "*.ts" becomes names that end in ".ts", and no action does.
    if (!final) return namesFiles(word) || namesPaths(word)
    if (!text.startsWith('-') || FIND_FLAGS.has(text) || FIND_TESTS.has(text)) return true
    return FIND_TESTS.has(args[index - 1]?.text ?? '') && /^-(?:\d|[ugoa]+[=+])/.test(text)
  })

/**
 * grep itself cannot act, so "grep x *" passes. But Claude's shell puts a program in its place that has further
 * options, and no list in braces may spell one.
 */
const greps: Test = (args) =>
  readGrep(args).known && args.every(({ text, parts }) => parts[0]?.kind !== 'brace' || !/[{,}]-/.test(text))

// Numbers, "$" and /patterns/ around p, = and q. In whatever order, there is no other command to run.
const PRINTING_SCRIPT = /^(?:[\s\d;,!~+{}$p=q]|\/(?:[^/\\\n]|\\.)*\/[IM]?)*$/

const scriptsPrint = ({ options, operands, rest }: Reading<Word>): boolean => {
  const given = options
    .filter(({ name }) => name === '-e')
    .map(({ value = '' }) => ({ text: value, final: true }))
  const scripts = given.length > 0 ? given : [...operands, ...rest].slice(0, 1)
  return scripts.every(({ text, final }) => final && PRINTING_SCRIPT.test(text))
}

/** Which word is the script depends on whether options may follow an operand, so it must print either way. */
const sedPrints = harmless(
  readSed,
  (reading) => scriptsPrint(reading) && reading.options.some(({ name }) => name === '-n'),
)
const sedPrintsInOrder = harmless({ options: SED_OPTIONS, inOrder: true }, scriptsPrint)

const NUMBER = /^[-+]?\d+(?:\.\d+)?$/
const COMPARES_NUMBERS = /^-(?:eq|ne|lt|le|gt|ge)$/

/** Shells compute with the word behind "-v" or "-t", and some with those around "-eq"; that can run a command. */
const compares: Test = (args) =>
  args.every(({ text, final }, index) => {
    if (!final) return false
    if (!COMPARES_NUMBERS.test(text))
      return /^(?!-.)|^-(?:[abcdefghknoprsuwxzGLOS]|nt|ot|ef|\d+)$/s.test(text)
    return [args[index - 1], args[index + 1]].every((side) => NUMBER.test(side?.text ?? ''))
  })

/** Plain text, escapes that cannot spell a "%", and conversions. "%n" would set a variable such as PATH. */
const FORMAT_PART =
  /[^%\\]+|\\(?:[abefnrtv\\"']|033|x1[bB]|0(?!\d))|%%|%[-+ #0]*(?:[1-9]\d*)?(?:\.\d*)?([sbqcdiouxXeEfFgG])/gy

/** zsh computes with a value that it is to print as a number. */
const prints: Test = (args) => {
  const texts = args.map(({ text }) => text)
  const [format, ...values] = texts[0] === '--' ? texts.slice(1) : texts
  if (format === undefined || /^-(?!-$)/.test(texts[0] ?? '') || !args.every(({ final }) => final))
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

/** A second operand would be the file to write, and behind the first one some versions take even "-x" for it. */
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
  // For xxd "-l=1" is not "-l 1".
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

/** Any operand but a format would be the time to set. */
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

/** Options of lsof may begin with "+" too. */
const LSOF = harmless(
  { options: '-a -b -l -n -P -R -t -U -V -w -c= -d= -p= -u= -i=? -s=? -F=?', values: { '-F': /^[a-z0]+$/ } },
  ({ operands, rest }) =>
    [...operands, ...rest].every(({ text }) => /^(?!\+)|^\+(?:[Dd]|[cL]\d*)$/.test(text)),
)

const listsProcesses: Test = (args) =>
  args.every(
    ({ text, final }, index) =>
      final || (/^-[a-z]*[pCuU]$/.test(args[index - 1]?.text ?? '') && /^\$(?:[$!]|\w+)$/.test(text)),
  ) && !printsSecret(['ps', ...args.map(({ text }) => text)])

/** It prints the agent's own environment. Else "env" is the name of a field or a text. */
const JQ_SHOWS_ENVIRONMENT = /\$ENV\b|(?<![\w.$"])env\b(?!\s*:)/

/** A filter in a file is not read here. */
const queriesJson: Test = (args) => {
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
  // A letter takes a value for one subcommand and none for another, where "-aw" would open the browser.
  also: /^-L\d+$/,
  style: 'detached',
})

const GRAPHIFY_LOOK = 'query affected explain path --version'

const version = (flags: string): Test => firstIs(flags, (args) => args.length === 0)

/** Commands that run unasked: with any arguments where they have no way to act, else with the harmless ones. */
const BASH_ALLOW = new Map<string, Test>([
  ...names(
    `ls dir pwd cat head tail wc echo which where diff stat du df whoami cd realpath dirname basename readlink
    uname id true false cut tr nl column od type shasum md5 md5sum sha256sum cmp comm expand expr fmt fold free groups
    hexdump nproc paste pgrep rev seq sleep strings tac uptime`,
    always,
  ),
  ['command', firstIs('-v')],
  ['printf', prints],
  ['test', compares],
  ['ps', listsProcesses],
  ['jq', queriesJson],
  ['lsof', LSOF],
  ...names('grep egrep fgrep', greps),
  ['rg', harmless(readRg)],
  ['tree', TREE],
  ['sort', SORT],
  ['file', FILE],
  ['uniq', UNIQ],
  ['xxd', XXD],
  ['date', DATE],
  ['hostname', HOSTNAME],
  ['find', finds],
  ['sed', (args) => sedPrints(args) && sedPrintsInOrder(args)],
  ['git', gitLook],
  ['gh', firstIs('pr issue run repo', firstIs(GH_LOOK, GH))],
  ...PROJECT_CHECKS,
  ['plaud', firstIs('recent today files search file transcript summary me')],
  ['graphify', firstIs(GRAPHIFY_LOOK)],
  // For Python "-v" is no question about its version: it then runs what it is sent.
  ...names('python python3', version('--version -V')),
  ...names('node deno java ruby', version('--version -v -V')),
])

export const bashPieceIsAuto = ({ words: [command, ...args] }: Piece): boolean =>
  command?.final === true && (BASH_ALLOW.get(command.text)?.(args) ?? false)

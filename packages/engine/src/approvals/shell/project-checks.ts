/*
 * Decides whether a project tool such as npm, tsc or cargo may run with the given arguments.
 * `check` turns a table of options into a test, `firstIs` first takes off the subcommand, and
 * `withInnerArgs` cuts the remaining words at "--" so that each half meets its own table.
 * PROJECT_CHECKS pairs the finished tests with program names. An option missing from its table
 * refuses the whole command, so each addition widens what runs without consent.
 */
import { namesPaths } from './read-commands'
import { anyOf, firstIs, forNames, harmless, optionReader, type Syntax, type Test } from './read-options'

// A project's tests, builds and linters need no consent, except with options that rewrite its files or write elsewhere.

/** Like `harmless`, but refuses "@file" too: several of these programs read further options from such a file. */
const check = (syntax: Syntax, refused = /^[-@]/): Test => {
  const test = harmless(
    syntax,
    ({ operands, rest }) =>
      [...operands, ...rest].every(({ text }) => !refused.test(text)) &&
      operands.every((word) => word.exact || namesPaths(word)) &&
      rest.every(({ exact }) => exact),
  )
  return (args) => args.every(({ text }) => !text.startsWith('@')) && test(args)
}

/** Words after "--" are passed to another program. */
const withInnerArgs =
  (own: Test, other: Test): Test =>
  (args) => {
    const end = args.findIndex(({ text }) => text === '--')
    return end < 0 ? own(args) : own(args.slice(0, end)) && other(args.slice(end + 1))
  }

/** The name of a built-in reporter, format or the like, and not the path of a module or file. */
const BUILT_IN = /^[a-z][a-z-]*$/

const TSC = check({
  options: `-p= -b -v -w -h -t= -m= -f --project= --build --version --help --watch --noEmit --pretty --strict --force
    --skipLibCheck --verbose --dry --incremental --listFiles --listFilesOnly --explainFiles --showConfig --diagnostics
    --extendedDiagnostics --traceResolution --noErrorTruncation --noUnusedLocals --noUnusedParameters --noImplicitAny
    --strictNullChecks --esModuleInterop --allowJs --checkJs --resolveJsonModule --isolatedModules --target= --module=
    --moduleResolution= --lib= --jsx= --types= --ignoreConfig`,
  style: 'words',
})

/**
 * SCRIPT shares this list, so an option added for vitest is allowed for package scripts too.
 */
const VITEST_OPTIONS = `-t= --run --watch=? --no-watch --testNamePattern= --reporter= --project= --coverage=? --no-coverage
  --silent=? --bail= --retry= --changed=? --passWithNoTests --testTimeout= --hookTimeout= --maxWorkers= --shard=
  --exclude= --no-color --no-file-parallelism --no-isolate --typecheck --hideSkippedTests --version --help`

/**
 * A custom `refused` replaces the default, so it must repeat "-" and "@". It adds "init", which is
 * a subcommand and not a test filter. "--reporter=./my.js" fails BUILT_IN at the dot.
 */
const VITEST = check(
  {
    options: `${VITEST_OPTIONS} -c= -v -h --config= --dir= --root= --pool= --environment=`,
    values: { '--reporter': BUILT_IN, '--pool': BUILT_IN, '--environment': BUILT_IN },
    style: 'words',
  },
  /^[-@]|^init$/,
)

/** It is unknown which program an npm script runs. These options are harmless in all usual ones. */
const SCRIPT = check({
  options: `${VITEST_OPTIONS} -q -v --verbose --quiet --ci --runInBand --watchAll=? --testPathPattern= --testPathPatterns=
    --test-name-pattern= --detectOpenHandles --forceExit --no-cache --grep= --timeout= --noEmit --pretty --max-warnings=
    --filter= --if-present --mode=`,
  values: { '--reporter': BUILT_IN },
  style: 'words',
})

const NPM = harmless({
  options: `-a -g -s -w= --all --depth= --global --if-present --include= --json --long --omit= --parseable --silent
    --workspace= --workspaces`,
  style: 'words',
})
/**
 * Names are compared whole, so "lint" does not cover "lint:fix".
 */
const NPM_RUN_SCRIPTS = 'test build lint tc typecheck'
/**
 * npm keeps the options before "--" for itself, so "npm test --run" is refused, while in "npm test
 * -- --run" SCRIPT gets "--run" and accepts it.
 */
const NPM_SCRIPT = withInnerArgs(NPM, SCRIPT)
const OTHER_SCRIPT = withInnerArgs(SCRIPT, SCRIPT)

/**
 * Without a style, letters combine: "-xvs" is three options. "-p" may only switch a plugin off, as
 * in "no:cacheprovider", since other values name a module to load. "--cov-report=html:out" is
 * refused because it names a destination.
 */
const PYTEST = check({
  options: `-q -v -x -s -l -h -V -k= -m= -r= -n= -p= --quiet --verbose --exitfirst --maxfail= --tb= --lf --ff --nf --sw
    --last-failed --failed-first --stepwise --co --collect-only --capture= --showlocals --durations= --no-header
    --no-summary --disable-warnings --strict-markers --color= --ignore= --ignore-glob= --deselect= --fixtures --markers
    --doctest-modules --log-level= --log-cli-level= --timeout= --cov=? --no-cov --cov-branch --cov-report=
    --cov-fail-under= --import-mode= --asyncio-mode= --version --help`,
  values: { '-p': /^no:\w+$/, '--cov-report': /^[a-z-]*$|^term(?:-missing)?:skip-covered$/ },
})

/**
 * "--fix" is absent because it rewrites files; "--fix-dry-run" does not save its changes. `values`
 * is looked up by the name as typed, so "-f" and "--format" each need an entry.
 */
const ESLINT = check({
  options: `-c= -f= -v -h --config= --format= --ext= --quiet --max-warnings= --fix-dry-run --cache --color --no-color
    --rule= --ignore-pattern= --no-ignore --no-warn-ignored --no-error-on-unmatched-pattern --no-inline-config
    --report-unused-disable-directives --print-config= --version --help`,
  values: { '-f': BUILT_IN, '--format': BUILT_IN },
  style: 'words',
})

const PRETTIER: Syntax = {
  options:
    '--check -u --ignore-unknown --ignore-path= --log-level= --no-color --no-error-on-unmatched-pattern --cache',
  style: 'words',
}
const readPrettier = optionReader(PRETTIER)
/**
 * In "--check false" the reader leaves "false" among the operands and still reports "--check".
 * Refusing that word keeps such a command from meeting the demand for "--check" in PROJECT_CHECKS.
 */
const harmlessPrettier = check(PRETTIER, /^[-@]|^false$/)

/**
 * Serves build and check, and also test and clippy for the words before "--", so an addition
 * counts for all four.
 */
const CARGO = check({
  options: `-q -v -r -p= -j= -F= --quiet --verbose --release --package= --workspace --all --exclude= --lib --bins --bin=
    --tests --test= --examples --example= --benches --doc --all-targets --features= --all-features
    --no-default-features --profile= --target= --jobs= --locked --offline --frozen --no-run --no-fail-fast --no-deps
    --keep-going --message-format= --color= --manifest-path=`,
})
const CARGO_TEST = check({
  options: `-q --quiet --nocapture --no-capture --show-output --exact --ignored --include-ignored --list --skip=
    --test-threads=`,
})
const CLIPPY = check({ options: '-A= -W= -D= -F= --allow= --warn= --deny= --forbid= --no-deps' })

/**
 * Go's long options have one dash, so "words" is needed: otherwise "-race" would be split into
 * letters and fail at the unknown "-r". "-mod=mod" is refused, since it lets go change go.mod.
 */
const GO = check({
  options: `-v -x -n -a -race -short -cover -failfast -json -benchmem -trimpath -run= -skip= -list= -bench= -benchtime=
    -count= -cpu= -p= -parallel= -shuffle= -timeout= -tags= -covermode= -coverpkg= -mod=`,
  values: { '-mod': /^(?:readonly|vendor)$/ },
  style: 'words',
})

const RUFF = check({
  options: `-q -v -s -n -e -h --quiet --verbose --silent --no-cache --exit-zero --select= --ignore= --extend-select=
    --exclude= --extend-exclude= --per-file-ignores= --output-format= --target-version= --line-length= --statistics
    --diff --no-fix --show-fixes --show-files --show-settings --preview --no-preview --isolated --ignore-noqa
    --force-exclude --help`,
})

/**
 * The tests get the words after the program name. `firstIs` looks only at the first of them, so
 * "npm --silent test" is refused although NPM lists "--silent".
 */
export const PROJECT_CHECKS: [program: string, Test][] = [
  [
    'npm',
    anyOf(
      firstIs('test t', NPM_SCRIPT),
      firstIs('ls outdated why view', NPM),
      firstIs('run', firstIs(NPM_RUN_SCRIPTS, NPM_SCRIPT)),
    ),
  ],
  [
    'pnpm',
    anyOf(
      firstIs('test t tc lint build', OTHER_SCRIPT),
      firstIs('ls outdated why view', NPM),
      firstIs('run', firstIs(NPM_RUN_SCRIPTS, OTHER_SCRIPT)),
    ),
  ],
  ...forNames('yarn bun', firstIs('test', OTHER_SCRIPT)),
  ['npx', anyOf(firstIs('tsc', TSC), firstIs('vitest', VITEST))],
  ['tsc', TSC],
  ['vitest', VITEST],
  ['pytest', PYTEST],
  ['eslint', ESLINT],
  [
    'prettier',
    (args) => harmlessPrettier(args) && readPrettier(args).options.some(({ name }) => name === '--check'),
  ],
  [
    'cargo',
    anyOf(
      firstIs('build check', CARGO),
      firstIs('test', withInnerArgs(CARGO, CARGO_TEST)),
      firstIs('clippy', withInnerArgs(CARGO, CLIPPY)),
    ),
  ],
  ['go', firstIs('test build vet', GO)],
  ['ruff', firstIs('check', RUFF)],
]

import { type ArgumentTest, allOf, hasOption, not, type Programs, subcommand } from './argument-tests'
import { always, anyOf, has } from './read-options'

// Commands that destroy what cannot be brought back.

/** A word that stands for everything in a folder, such as "." and "src/*". */
const WHOLE_FOLDER = /^(?::\/|\.{1,2}|\*{1,2}|\*\.\*|.*\/(?:\.{0,2}|\*{1,2}|\*\.\*))$/
const takesFolder = has(WHOLE_FOLDER)

/** The folders that systems make in the home folder for the person's own files. */
const PERSONAL = [
  'Documents|Desktop|Downloads|Pictures|Music|Movies|Videos|OneDrive[^/]*',
  '문서|바탕 ?화면|다운로드|사진|음악|비디오|동영상',
].join('|')
const PERSONAL_FOLDER = new RegExp(
  `^(?:~|/(?:home|Users)/[^/]+|[a-z]:/Users/[^/]+)(?:/(?:${PERSONAL}))?/?\\*?$`,
  'i',
)

/** The subcommands of git that lose work which no commit holds, or the commits themselves. */
export const GIT_LOSES = new Map<string, ArgumentTest>([
  ['checkout', anyOf(has(/^(?:-q?f|--force)$/), takesFolder)],
  ['restore', allOf(takesFolder, anyOf(not(hasOption('S', '--staged')), hasOption('W', '--worktree')))],
  ['switch', hasOption('f', '--force', '--discard-changes')],
  ['stash', subcommand(/^clear\b/)],
  ['rm', allOf(hasOption('r'), hasOption('f', '--force'), not(hasOption('', '--cached')))],
  ['push', anyOf(hasOption('d', '--delete', '--prune'), has(/^:./))],
  ['reflog', subcommand(/^(?:expire|delete)\b/)],
  ['gc', has(/^--prune=(?:now|all)$/)],
  ['update-ref', hasOption('d')],
  ['filter-branch', always],
  ['filter-repo', always],
])

const SQL_DELETES = /\b(?:drop\s+(?:database|schema|table)|truncate)\b|\bdelete\s+from\b(?![^;]*\bwhere\b)/i
const says =
  (text: RegExp): ArgumentTest =>
  (args, input = []) =>
    text.test([...args, ...input].join(' '))

const moves: ArgumentTest = (args) => has(PERSONAL_FOLDER)(args.slice(0, -1))

export const DESTROYING: Programs = [
  [/^(?:rm|del|erase|ri|remove-item)$/i, takesFolder],
  [/^(?:mv|move|move-item)$/i, moves],
  [/^(?:shred|srm)$/, always],
  [/^rsync$/, hasOption('', '--delete')],
  [/^crontab$/, hasOption('r')],
  [/^dropdb$/, always],
  [/^mysqladmin$/, has(/^drop$/)],
  [/^(?:psql|mysql|mariadb|sqlite3|duckdb|sqlcmd)$/, says(SQL_DELETES)],
  [/^(?:mongo(?:sh)?|redis-cli)$/, says(/\b(?:dropDatabase|drop\(|flushall|flushdb)/i)],
  [/^(?:rails|rake|sequelize|typeorm)$/, has(/^(?:db|schema):(?:drop|reset|purge)$/)],
  [/^artisan$/, has(/^(?:migrate:(?:fresh|reset)|db:wipe)$/)],
  [/^manage\.py$/, has(/^(?:flush|reset_db)$/)],
  [/^prisma$/, anyOf(subcommand(/^migrate reset/), has(/^--(?:force-reset|accept-data-loss)$/))],
  [/^(?:docker|podman|nerdctl)$/, subcommand(/^volume (?:rm|remove|prune)\b/)],
  [/^(?:docker|podman|nerdctl)$/, allOf(subcommand(/^system prune/), hasOption('', '--volumes'))],
  [/^(?:docker|podman|docker-compose)$/, allOf(subcommand(/\bdown\b/), hasOption('v', '--volumes'))],
]

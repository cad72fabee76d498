import {
  type ArgumentTest,
  allOf,
  hasOption,
  isRehearsal,
  named,
  not,
  type Programs,
  subcommand,
} from './argument-tests'
import { always, anyOf, has, optionReader } from './read-options'

// Commands that deploy, publish or send something to another PC.

/** The script or target of a task runner. With make, "release" is often just a build. */
const DEPLOYS = String.raw`(?:deploy|publish)(?:[:_-](?:prod\w*|live|staging))?`
/** What stands after "deploy" in "deploy:web", unless it tells that nothing is sent. */
const WHAT = String.raw`[:_-][\w:-]{1,60}(?<![:_-](?:dry|dry-?run|check|build|notes|changelog|plan|diff|status|logs|local))`
/** The name of such a script may begin with something else, as in "build:deploy" and "build-and-deploy". */
const SCRIPT = String.raw`(?:(?:[\w:-]+[:-])?${DEPLOYS}|release|(?:deploy|publish|release)${WHAT})(?: |$)`
const RUNS_SCRIPT = new RegExp(`(?:^| )run(?:-script)? ${SCRIPT}`)
const NAMES_SCRIPT = new RegExp(String.raw`^(?:workspace \S+ )?${SCRIPT}`)
const RUNS_TARGET = new RegExp(`(?:^| |:)${DEPLOYS}(?: |$)`)
const RUNS_NAMED_TARGET = new RegExp(`(?:^| )(?:deploy|publish)${WHAT}(?: |$)`)

/** Matches one of these words as the subcommand, or as the one after a group: "deploy", "app deploy", "pg:reset". */
const verb = (verbs: string): ArgumentTest =>
  subcommand(new RegExp(String.raw`^(?:\S+ )?(?:[\w-]+:)?(?:${verbs})(?: |$)`))

/** The addresses of this PC, as a program or a container on it writes them. */
const THIS_PC =
  /^(?:[a-z]+:\/\/)?(?:localhost|[\w.-]+\.localhost|127(?:\.\d+){3}|0\.0\.0\.0|\[::1?\]|host\.docker\.internal)(?::\d*)?(?:[/?#].*)?$/i

const readCurl = optionReader({
  options: `-A= -b= -c= -C= -d= -D= -e= -E= -F= -H= -K= -m= -o= -P= -Q= -r= -t= -T= -u= -U= -w= -x= -X= -y= -Y= -z=
    --request= --data= --data-raw= --data-ascii= --data-binary= --data-urlencode= --json= --form= --form-string=
    --upload-file= --header= --output= --output-dir= --url= --user= --user-agent= --cookie= --cookie-jar= --referer=
    --write-out= --max-time= --connect-timeout= --retry= --retry-delay= --proxy= --cacert= --cert= --key= --resolve=
    --config= --mail-from= --mail-rcpt=`,
  dashValues: '-d -T -o --data --upload-file --output',
})
const readWget = optionReader({
  options: `-O= -o= -P= -U= -t= -T= -i= -a= --post-data= --post-file= --body-data= --body-file= --method= --header=
    --user= --password= --output-document= --output-file= --directory-prefix= --user-agent= --tries= --timeout=`,
})
const SENDS_BODY = /^(?:-[dFT]|--(?:data|json|form|upload|post|body|mail-rcpt).*)$/
const READING_METHOD = /^(?:GET|HEAD|OPTIONS)$/i

/** Whether a request has a body or a method that changes something, and goes to another PC. */
const sendsRequest =
  (read: typeof readCurl): ArgumentTest =>
  (args) => {
    const { options, operands, rest } = read(args.map((text) => ({ text })))
    const given = (name: RegExp) => options.find((one) => name.test(one.name))?.value
    const urls = [...operands, ...rest]
      .map(({ text }) => text)
      .filter((text) => /[.:/]|^localhost$|^$/.test(text))
    const url = given(/^--url$/)
    const method = given(/^(?:-X|--request|--method)$/)
    // With "-G" the data becomes a part of the address, but may still come from a file.
    const asksOnly = options.some(({ name }) => /^(?:-G|--get)$/.test(name))
    const sends = options.some(
      ({ name, value = '' }) => SENDS_BODY.test(name) && (!asksOnly || /^[^=]*@/.test(value)),
    )
    return (
      (sends || (method !== undefined && !READING_METHOD.test(method))) &&
      !(url === undefined ? urls : [...urls, url]).every((one) => THIS_PC.test(one))
    )
  }

/** "host:folder" as the place to write to. A single letter is a drive of Windows. */
const copiesAway: ArgumentTest = (args) => /^(?!localhost:)[^/\\:]{2,}:/.test(args.at(-1) ?? '')

const connectsAway: ArgumentTest = (args) => {
  const [host = ''] = args.filter((arg) => !arg.startsWith('-'))
  return !hasOption('zlU')(args) && !THIS_PC.test(host)
}

const ALL: Programs = [
  [/^(?:npm|pnpm|yarn|bun)$/, subcommand(RUNS_SCRIPT)],
  // npm runs such a script only with "run".
  [/^(?:pnpm|yarn|bun)$/, subcommand(NAMES_SCRIPT)],
  [/^npm$/, verb('unpublish|deprecate')],
  [/^git$/, subcommand(/^(?:push (?:heroku|dokku)|send-email)\b/)],
  [named('make just task rake turbo nx ant fab mvnw? gradlew?'), subcommand(RUNS_TARGET)],
  // The operands of the others may also be projects with such names, as in "nx test deploy-tools".
  [named('make just task rake turbo'), subcommand(RUNS_NAMED_TARGET)],
  [/^deploy[\w-]*\.(?:sh|py|m?js|ts|ps1|bat)$/, always],
  [
    named(`firebase firebase-tools netlify netlify-cli fly flyctl cdk aws-cdk sam sls serverless sst amplify heroku
      supabase convex expo kamal eb cap wrangler terraform tofu terragrunt pulumi`),
    verb('deploy|apply|destroy|delete|remove|publish|push|reset'),
  ],
  [/^(?:railway|eas|pulumi)$/, verb('up|update|submit')],
  [/^(?:vercel|vc)$/, verb('remove|rm')],
  [/^fastlane$/, verb('beta|deliver|deploy|release')],
  [
    /^(?:kubectl|oc)$/,
    subcommand(/^(?:apply|delete|replace|patch|scale|drain|set|rollout (?:restart|undo))\b/),
  ],
  [/^helm$/, subcommand(/^(?:install|upgrade|uninstall|delete|rollback)\b/)],
  [
    /^(?:aws|gcloud|az)$/,
    subcommand(/ (?:deploy|submit|delete|terminate|remove|publish|send|update-function-code)\b/),
  ],
  [
    /^(?:aws|gcloud)$/,
    subcommand(/\b(?:s3|storage) (?:(?:rm|rb|mv)\b|(?:cp|sync|rsync) .*(?:s3|gs):\/\/\S+$)/),
  ],
  [/^gsutil$/, subcommand(/^(?:rm|rb|mv)\b|^(?:cp|rsync) .*gs:\/\/\S+$/)],
  [/^cargo$/, verb('publish|yank')],
  [
    named('gem twine poetry uv hatch flit pdm lerna changeset vsce ovsx jsr deno dart flutter'),
    verb('publish|unpublish|upload|push|yank|deploy'),
  ],
  [/^dotnet$/, subcommand(/^nuget push\b/)],
  [/^(?:gh-pages|semantic-release|release-it|surge)$/, always],
  [/^(?:docker|podman)$/, anyOf(subcommand(/^(?:\S+ )?push\b/), has(/^--push$/))],
  [/^gh$/, subcommand(/^(?:\S+ delete|release (?:upload|edit)|gist (?:create|new)|repo rename)\b/)],
  [/^gh$/, subcommand(/^workflow run .*(?:deploy|publish|release)/)],
  [/^gh$/, allOf(subcommand(/^repo (?:create|new|edit)\b/), has(/^--(?:visibility|public)\b/))],
  [/^gh$/, allOf(subcommand(/^api\b/), has(/^(?:-X|--method=)?DELETE$/i))],
  [/^(?:mailx?|s-nail|mutt|neomutt)$/, anyOf(has(/^-s/), subcommand(/^\S+@/))],
  [/^(?:sendmail|msmtp|swaks|send-mailmessage)$/i, always],
  [/^curl$/, sendsRequest(readCurl)],
  [/^wget$/, sendsRequest(readWget)],
  [
    /^(?:invoke-(?:restmethod|webrequest)|irm|iwr)$/i,
    allOf(
      has(/^-(?:body|infile|form)$/i),
      has(/^https?:\/\//i),
      not(has(/^https?:\/\/(?:localhost|127\.)/i)),
    ),
  ],
  [/^(?:scp|rsync|rclone)$/, copiesAway],
  [/^(?:nc|ncat|netcat)$/, connectsAway],
  [/^(?:sftp|lftp)$/, always],
]

export const OUTGOING: Programs = ALL.map(([program, test]) => [program, allOf(test, not(isRehearsal))])

export type Runner = 'sh' | 'ps' | 'cmd'

/** Code blocks in these languages get a run button. */
const RUN_LANGS: Readonly<Record<string, Runner>> = {
  bash: 'sh',
  sh: 'sh',
  shell: 'sh',
  zsh: 'sh',
  console: 'sh',
  shellscript: 'sh',
  powershell: 'ps',
  pwsh: 'ps',
  ps1: 'ps',
  ps: 'ps',
  cmd: 'cmd',
  bat: 'cmd',
  batch: 'cmd',
}

/** The shell that runs a code block in this language; undefined if it cannot be run. */
export const runLang = (lang: string): Runner | undefined => {
  const name = lang.toLowerCase()
  return Object.hasOwn(RUN_LANGS, name) ? RUN_LANGS[name] : undefined
}

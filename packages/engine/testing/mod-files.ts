import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'

/** Writes each text to its path in the folder. */
export const writeFiles = (folder: string, files: Record<string, string>): void => {
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(path.dirname(path.join(folder, name)), { recursive: true })
    writeFileSync(path.join(folder, name), text)
  }
}

/** Writes a mod with a tab. It gets no data, unless `manifest` asks for some. */
export const writeMod = (base: string, folder: string, manifest: object = {}, html = '<p>모드</p>'): void =>
  writeFiles(path.join(base, '.pelmoria/mods', folder), {
    'view.html': html,
    'mod.json': JSON.stringify({ name: folder, description: '설명', place: 'tab', data: [], ...manifest }),
  })

/** The example files in the plug-in's skill, by their paths in a project. */
export const skillExample = (): Record<string, string> => {
  const skill = readFileSync(
    new URL('../../../plugins/pelmoria/skills/mods/SKILL.md', import.meta.url),
    'utf8',
  )
  const blocks = skill.matchAll(/^`(\.pelmoria\S+)`\n\n```\w+\n(.*?)```/gms)
  return Object.fromEntries([...blocks].map(([, file, text]) => [file, text]))
}

// A program that moves a deck's last slide to the front, and is killed before the n-th change of a file.
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import path from 'node:path'
import { EditHistory } from '../src/frames'
import { newestTime } from '../src/slides/deck-paths'
import { reorderSlides } from '../src/slides/slide-order'

const [dir = '', step] = process.argv.slice(2)
const order = ['03.html', '01.html', '02.html'].map((name) => ({ name, base: newestTime(dir, [name]) }))

let left = Number(step)
for (const name of ['lutimesSync', 'renameSync', 'writeFileSync', 'linkSync', 'unlinkSync']) {
  const original = Reflect.get(fs, name)
  Reflect.set(fs, name, (...args: unknown[]) => {
    if (left-- === 0) process.kill(process.pid, 'SIGKILL')
    return original(...args)
  })
}
syncBuiltinESMExports()

reorderSlides(path.resolve(dir), new EditHistory(), order)

// A program that records or imports a file of float samples in a data folder, adds a note, and is killed.
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { createEngine } from '../src/assembly/create-engine'

const [dataDir = '', sound = '', source] = process.argv.slice(2)
const { call } = createEngine({ dataDir, pcId: 'pc', deps: { zunDir: path.join(dataDir, 'assistant') } })
const { meetingId: id } = await call('meeting.start', { source: source === 'import' ? source : 'mic' })
await call('meeting.appendAudio', { id, pcm: readFileSync(sound), sampleRate: 16_000 })
await call('meeting.addNote', { id, at: 3, text: '마지막 메모' })
process.kill(process.pid, 'SIGKILL')

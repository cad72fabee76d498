import { mkdirSync, writeFileSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { Answer, ModelInput, Piece } from './script'

/** The fields of the `gemini` program's requests that tests use. */
export interface GeminiRequest {
  contents: { role: string; parts: Part[] }[]
}

interface Part {
  text?: string
  functionResponse?: { response: object }
}

/** The text before a message's files. Each file is a separate part. */
const FILES_BEGIN = /^\n--- Content from referenced/

/** Reads only the newest input, since every request repeats all earlier messages. */
export const geminiInput = ({ contents }: GeminiRequest): ModelInput => {
  const parts = contents
    .filter(({ role }) => role === 'user')
    .flatMap(({ parts }) => {
      const files = parts.findIndex(({ text = '' }) => FILES_BEGIN.test(text))
      return files < 0 ? parts : parts.slice(0, files)
    })
  const promptIndex = parts.findLastIndex(({ text }) => text !== undefined)
  return {
    text: parts[promptIndex]?.text ?? '',
    results: parts
      .slice(promptIndex + 1)
      .flatMap(({ functionResponse }) =>
        functionResponse ? [JSON.stringify(functionResponse.response)] : [],
      ),
  }
}

export const sendToGemini = async (response: ServerResponse, answer: Answer): Promise<void> => {
  if (typeof answer === 'object' && 'status' in answer) {
    const error = { code: answer.status, message: answer.error }
    response.writeHead(answer.status, { 'content-type': 'application/json' }).end(JSON.stringify({ error }))
    return
  }
  response.writeHead(200, { 'content-type': 'text/event-stream' })
  for await (const candidate of candidates([answer].flat())) {
    if (response.destroyed) return
    response.write(`data: ${JSON.stringify({ candidates: [candidate], usageMetadata: usage })}\n\n`)
  }
  response.end()
}

const usage = { promptTokenCount: 100, candidatesTokenCount: 10, totalTokenCount: 110 }

async function* candidates(pieces: Piece[]): AsyncGenerator<object> {
  for (const piece of pieces) {
    if (typeof piece === 'object' && 'pause' in piece) {
      await pause(piece.pause, undefined, { ref: false })
      continue
    }
    const part =
      typeof piece === 'string' ? { text: piece } : { functionCall: { name: piece.tool, args: piece.input } }
    yield { index: 0, content: { role: 'model', parts: [part] } }
  }
  yield { index: 0, content: { role: 'model', parts: [{ text: '' }] }, finishReason: 'STOP' }
}

/**
 * Configures the program to work offline in this folder with a fixed model. With "auto" it would first ask another
 * model which one to use.
 */
export const writeGeminiSettings = (home: string): void => {
  mkdirSync(join(home, '.gemini'), { recursive: true })
  const settings = {
    privacy: { usageStatisticsEnabled: false },
    general: { enableAutoUpdate: false },
    model: { name: 'gemini-2.5-pro' },
  }
  writeFileSync(join(home, '.gemini', 'settings.json'), JSON.stringify(settings))
}

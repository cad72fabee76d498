import { createServer } from 'node:http'
import { join } from 'node:path'
import { json } from 'node:stream/consumers'
import { type ClaudeRequest, claudeInput, sendToClaude } from './claude-wire'
import { type CodexRequest, codexInput, sendToCodex, writeCodexConfig } from './codex-wire'
import { type GeminiRequest, geminiInput, sendToGemini, writeGeminiSettings } from './gemini-wire'
import { listen } from './listen'

/** A piece of text as it streams in, a pause in milliseconds, or a tool call. */
export type Piece = string | { pause: number } | { tool: string; input: object }

/** What the model says, or the HTTP status with which the request fails. */
export type Answer = Piece | Piece[] | { status: number; error: string; headers?: Record<string, string> }

/** The newest input of a request: what the person said last, and what the tools called since then gave back. */
export interface Heard {
  text: string
  results: string[]
  /** The token of the login that asks, when it does so with a subscription. */
  login?: string
}

/**
 * The model's part. In a table, the first key that occurs in the person's text gives the answers: one to the text
 * itself, then one to each tool result.
 */
export type Script = Record<string, Answer[]> | ((heard: Heard) => Answer)

export interface ModelServer {
  url: string
  /** Every request of Claude for an answer, oldest first. */
  requests: ClaudeRequest[]
  codexRequests: CodexRequest[]
  geminiRequests: GeminiRequest[]
  /** Lets a Claude program talk to this server and to nobody else, with all its files in the folder. */
  claudeEnv(folder: string): Record<string, string>
  codexEnv(folder: string): Record<string, string>
  geminiEnv(folder: string): Record<string, string>
  close(): Promise<void>
}

/** A model for tests on the loopback address, which says what the test wrote down. */
export const startModelServer = async (script: Script): Promise<ModelServer> => {
  const requests: ClaudeRequest[] = []
  const codexRequests: CodexRequest[] = []
  const geminiRequests: GeminiRequest[] = []
  const server = createServer(async (request, response) => {
    if (request.method === 'POST' && request.url?.startsWith('/v1/messages?')) {
      const body = (await json(request)) as ClaudeRequest
      requests.push(body)
      const login = request.headers.authorization?.replace('Bearer ', '')
      await sendToClaude(response, answerTo({ ...claudeInput(body), login }, script))
    } else if (request.method === 'POST' && request.url === '/v1/responses') {
      const body = (await json(request)) as CodexRequest
      codexRequests.push(body)
      await sendToCodex(response, answerTo(codexInput(body), script))
    } else if (request.method === 'POST' && request.url?.includes(':streamGenerateContent')) {
      const body = (await json(request)) as GeminiRequest
      geminiRequests.push(body)
      await sendToGemini(response, answerTo(geminiInput(body), script))
    } else {
      response.writeHead(404).end()
    }
  })
  const url = await listen(server)
  const onlyHere = (folder: string) => ({
    HOME: folder,
    TMPDIR: folder,
    // Whatever still wants to reach another host fails at once.
    HTTP_PROXY: url,
    HTTPS_PROXY: url,
    NO_PROXY: '127.0.0.1,localhost',
  })
  return {
    url,
    requests,
    codexRequests,
    geminiRequests,
    claudeEnv: (folder) => ({
      ...onlyHere(folder),
      CLAUDE_CODE_TMPDIR: folder,
      CLAUDE_CONFIG_DIR: join(folder, '.claude'),
      ANTHROPIC_BASE_URL: url,
      ANTHROPIC_API_KEY: 'fake',
      CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: '1',
      CLAUDE_CODE_MAX_RETRIES: '1',
    }),
    codexEnv(folder) {
      const home = join(folder, '.codex')
      writeCodexConfig(home, url)
      return { ...onlyHere(folder), CODEX_HOME: home }
    },
    geminiEnv(folder) {
      writeGeminiSettings(folder)
      return {
        ...onlyHere(folder),
        GEMINI_CLI_HOME: folder,
        GEMINI_API_KEY: 'fake',
        GOOGLE_GEMINI_BASE_URL: url,
      }
    },
    async close() {
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
    },
  }
}

const answerTo = (heard: Heard, script: Script): Answer => {
  if (typeof script === 'function') return script(heard)
  const answers = Object.entries(script).find(([text]) => heard.text.includes(text))?.[1]
  return answers?.[heard.results.length] ?? { status: 400, error: `no answer to ${JSON.stringify(heard)}` }
}

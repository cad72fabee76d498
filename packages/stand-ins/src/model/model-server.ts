/*
 * Runs one HTTP server that speaks three model protocols, told apart by method and URL. Each
 * recognized request is parsed, recorded in its program's list, reduced to its newest input and
 * answered from the script in the matching wire format. The server keeps no position in the
 * script, since list scripts are indexed by the tool results in the request itself. Programs reach
 * it through the environment variables built here.
 */
import { createServer } from 'node:http'
import { join } from 'node:path'
import { json } from 'node:stream/consumers'
import { closeServer, listen } from '../listen'
import { type ClaudeRequest, claudeInput, sendToClaude } from './claude-wire'
import { type CodexRequest, codexInput, sendToCodex, writeCodexConfig } from './codex-wire'
import { type GeminiRequest, geminiInput, sendToGemini, writeGeminiSettings } from './gemini-wire'
import { answerTo, type Script } from './script'

export interface ModelServer {
  url: string
  /** All of the Claude program's requests for an answer, oldest first. */
  requests: ClaudeRequest[]
  codexRequests: CodexRequest[]
  geminiRequests: GeminiRequest[]
  /** Environment variables that make a Claude program use only this server, and store all its files in the folder. */
  claudeEnv(folder: string): Record<string, string>
  codexEnv(folder: string): Record<string, string>
  geminiEnv(folder: string): Record<string, string>
  close(): Promise<void>
}

/** A model server on the loopback address that answers the three agent programs from a script. */
export const startModelServer = async (script: Script): Promise<ModelServer> => {
  const requests: ClaudeRequest[] = []
  const codexRequests: CodexRequest[] = []
  const geminiRequests: GeminiRequest[] = []
  const server = createServer(async (request, response) => {
    // The question mark is part of the match, so longer paths below /v1/messages get the 404 and
    // aren't recorded.
    if (request.method === 'POST' && request.url?.startsWith('/v1/messages?')) {
      const body = (await json(request)) as ClaudeRequest
      // Recorded before the answer is sent, so a test can see the request while the reply is still
      // paused.
      requests.push(body)
      // Stays undefined when the request has no authorization header.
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
  // The server has no handler for CONNECT, so Node.js closes HTTPS tunnels. NO_PROXY exempts the
  // loopback address, which lets the model requests arrive directly.
  const isolatedEnv = (folder: string) => ({
    HOME: folder,
    TMPDIR: folder,
    // Requests to any other host fail at once.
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
      ...isolatedEnv(folder),
      CLAUDE_CODE_TMPDIR: folder,
      CLAUDE_CONFIG_DIR: join(folder, '.claude'),
      ANTHROPIC_BASE_URL: url,
      ANTHROPIC_API_KEY: 'fake',
      CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: '1',
      CLAUDE_CODE_MAX_RETRIES: '1',
    }),
    // Also writes the configuration files, replacing existing ones in that folder, so call it
    // before starting the program.
    codexEnv(folder) {
      const home = join(folder, '.codex')
      writeCodexConfig(home, url)
      return { ...isolatedEnv(folder), CODEX_HOME: home }
    },
    geminiEnv(folder) {
      writeGeminiSettings(folder)
      return {
        ...isolatedEnv(folder),
        GEMINI_CLI_HOME: folder,
        GEMINI_API_KEY: 'fake',
        GOOGLE_GEMINI_BASE_URL: url,
      }
    },
    // Open connections are cut, so an unfinished reply doesn't hold up closing.
    close: () => closeServer(server),
  }
}

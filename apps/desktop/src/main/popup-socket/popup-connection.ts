/*
 * Answers the two lines that a client sends over one socket. The first holds the client's
 * challenge, and is answered with an HMAC over it and a challenge of our own. The second holds the
 * request and must carry an HMAC over that second challenge, made with the same key. Only then is
 * the person notified or asked, and the reply ends the connection.
 */
import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import type { Socket } from 'node:net'
import { type Fields, fields, parseJson } from '@pelmoria/contract'
import { readLines } from '@pelmoria/engine/basics'
import { answerText, type PopupAnswer } from './answer-text'
import { PROOF_LABELS } from './helper'

const CHALLENGE = /^[0-9a-f]{32}$/

/** How messages and questions of the team network's daemon are shown. */
export interface PopupUi {
  notify(title: string, body: string): void
  ask(title: string, request: string, question: string): Promise<PopupAnswer>
}

/**
 * Serves one connection of the `helper` program: sends a challenge, then reads a request with its proof. On any other
 * data the connection is closed without an answer.
 */
export const serveConnection = (
  socket: Socket,
  key: string,
  ui: PopupUi,
  platform: NodeJS.Platform,
): void => {
  const ownChallenge = randomBytes(16).toString('hex')
  const proofOf = (label: string, challenge: string) =>
    createHmac('sha256', key).update(`${label}${challenge}`).digest('hex')

  const answerChallenge = async ({ challenge }: Fields) => {
    if (typeof challenge !== 'string' || !CHALLENGE.test(challenge)) return void socket.destroy()
    socket.write(
      `${JSON.stringify({ proof: proofOf(PROOF_LABELS.app, challenge), challenge: ownChallenge })}\n`,
    )
  }

  const answerRequest = async ({ kind, args, proof }: Fields) => {
    if (!isSame(proof, proofOf(PROOF_LABELS.helper, ownChallenge))) return void socket.destroy()
    // A missing or null argument becomes an empty text, so the person may be shown an empty title
    // or question, but never "undefined".
    const given = Array.isArray(args) ? args.map((value) => String(value ?? '')) : []
    const [title = '', body = '', question = ''] = given
    if (kind === 'notify') ui.notify(title, body)
    socket.end(
      kind === 'ask' ? answerText(await ui.ask(title, body, question), body, question, platform) : '',
    )
  }

  // Each line takes the next step from this list, so a request can't be handled before the
  // challenge, and a third line finds no step and is ignored.
  const steps = [answerChallenge, answerRequest]
  void readLines(socket, (line) => {
    const step = socket.destroyed ? undefined : steps.shift()
    step?.(fields(parseJson(line))).catch((error) => {
      console.error('[pelmoria] app pop-up failed', error)
      socket.destroy()
    })
  })
}

/**
 * timingSafeEqual throws on different lengths, so bytes are compared first: 64 Hangul characters
 * would pass a check of the string length, but are 192 bytes.
 */
const isSame = (given: unknown, expected: string): boolean =>
  typeof given === 'string' &&
  Buffer.byteLength(given) === expected.length &&
  timingSafeEqual(Buffer.from(given), Buffer.from(expected))

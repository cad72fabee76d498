/*
 * Declares the network daemon's tools for the approval code, each with the line that describes a
 * call and its approval settings.
 */
import { plainName } from '@pelmoria/contract'
import { askedLine, firstLine, type ServerTools, textField as text } from '../approvals'
import { cut } from '../core'

/** The tools that the network's daemon offers to agents. */
export const NETWORK_TOOLS: ServerTools = {
  list_team: { line: '팀 보기', unasked: 'always', network: true, check: true },
  check_inbox: { line: '받은 메시지 확인', unasked: 'always', network: true, check: true, readsOthers: true },
  ask_user: { line: askedLine, unasked: 'always', network: true },
  send_message: {
    // The first line is taken before the cut to 60, so later lines of a message never show here.
    line: (input) =>
      `팀 메시지 · ${plainName(text(input, 'to'))} · ${cut(firstLine(text(input, 'message')), 60)}`,
    unasked: 'all',
  },
}

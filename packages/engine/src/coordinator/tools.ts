/*
 * Builds the tool server through which one conversation opens threads, sends them work, reads
 * their reports, asks the owner and starts work on other computers. The schemas check shape and
 * length, then each handler passes the input on with the conversation's key to the service, the PM
 * questions or the remote side. The key is fixed when the server is made and is not an input, so
 * an agent cannot act for another conversation. COORDINATOR_SERVER holds the name and, for each
 * tool, the line that describes a call.
 */
import { plainName } from '@pelmoria/contract'
import { askedLine, textField } from '../approvals'
import { cut, oneLine } from '../core'
import { type OwnServer, type ToolResult, toolServer } from '../tool-servers'
import type { CoordinatorService } from './coordinator-service'
import { ASK_LIMITS, type PmQuestions } from './pm/pm-questions'
import { PROJECT_REF_MAX } from './target-project'
import { THREAD_TEXT_MAX_BYTES, TITLE_MAX } from './task-text'
import { COMPUTER_INSTRUCTIONS, COORDINATOR_INSTRUCTIONS, FIELD_TEXTS, TOOL_TEXTS } from './tool-texts'

/**
 * Works on unchecked input, so the length and the line breaks are limited here again and not taken
 * from the schema.
 */
const titleOf = (input: unknown) => cut(oneLine(textField(input, 'title')), 80)
const threadOf = (input: unknown) => cut(textField(input, 'thread'), 40)

/**
 * Lists computer_start even though the tool is registered only where a remote side exists. It is
 * also the one entry with a different unasked value, as it sends work off this computer.
 */
export const COORDINATOR_SERVER: OwnServer = {
  name: 'pelmoria-coordinator',
  tools: {
    thread_start: { line: (input) => `스레드 열기 · ${titleOf(input)}`, unasked: 'always' },
    thread_send: {
      // Shows at most 80 characters of a text that may have up to 20,000, so the line is a preview
      // and not the whole message.
      line: (input) => `스레드에 보내기 · ${threadOf(input)} · ${cut(oneLine(textField(input, 'text')), 80)}`,
      unasked: 'always',
    },
    thread_list: { line: '스레드 목록 보기', unasked: 'always' },
    thread_report: { line: (input) => `스레드 보고 읽기 · ${threadOf(input)}`, unasked: 'always' },
    owner_ask: { line: askedLine, unasked: 'always' },
    pm_inbox: { line: '받은 메시지 확인', unasked: 'always' },
    computer_start: {
      line: (input) =>
        `다른 컴퓨터로 보내기 · ${cut(plainName(textField(input, 'computer')), 80)} · ${titleOf(input)}`,
      unasked: 'auto',
    },
  },
}

/** Starts work on another computer of the team. */
export interface ComputerWork {
  startWork(
    key: string,
    input: { computer: string; project?: string; title: string; task: string },
  ): Promise<ToolResult>
}

/** The tools with which a coordinator hands out work and asks the owner. */
export const coordinatorMcpFor = (
  service: Pick<CoordinatorService, 'start' | 'send' | 'list' | 'report'>,
  key: string,
  remote: ComputerWork | undefined,
  pm: Pick<PmQuestions, 'ask' | 'inbox'>,
) =>
  toolServer(
    COORDINATOR_SERVER.name,
    COORDINATOR_INSTRUCTIONS + (remote ? COMPUTER_INSTRUCTIONS : ''),
    ({ tool, z }) => {
      // The limit counts UTF-16 units and not bytes: 7000 Hangul syllables pass here, but at
      // 21,000 bytes they exceed what checkText allows. A string of spaces passes too, and
      // checkText refuses it.
      const text = (max: number, about: string) => z.string().min(1).max(max).describe(about)
      // Has no lower limit, so an empty string passes as well as a missing field; targetOf reads
      // both as the asker's own project.
      const optional = (max: number, about: string) => z.string().max(max).optional().describe(about)
      const thread = text(40, FIELD_TEXTS.thread)
      const start = {
        title: text(TITLE_MAX, FIELD_TEXTS.title),
        task: text(THREAD_TEXT_MAX_BYTES, FIELD_TEXTS.task),
        project: optional(PROJECT_REF_MAX, FIELD_TEXTS.project),
      }
      const send = { thread, text: text(THREAD_TEXT_MAX_BYTES, FIELD_TEXTS.text) }
      // The limits come from ASK_LIMITS, so the schema follows when they change.
      const ask = {
        question: text(ASK_LIMITS.question, FIELD_TEXTS.question),
        options: z
          .array(z.string().min(1).max(ASK_LIMITS.option))
          .min(ASK_LIMITS.fewestOptions)
          .max(ASK_LIMITS.mostOptions)
          .describe(FIELD_TEXTS.options),
      }
      const work = {
        computer: text(80, FIELD_TEXTS.computer),
        project: optional(200, FIELD_TEXTS.computerProject),
        title: text(TITLE_MAX, FIELD_TEXTS.computerTitle),
        task: text(THREAD_TEXT_MAX_BYTES, FIELD_TEXTS.computerTask),
      }
      // Without a remote side computer_start is not registered, and the instructions above leave
      // out its part by the same condition. Both must agree, or the agent would be told of a tool
      // it does not have.
      return [
        tool('thread_start', TOOL_TEXTS.thread_start, start, async (input) => service.start(key, input)),
        tool('thread_send', TOOL_TEXTS.thread_send, send, async (input) => service.send(key, input)),
        tool('thread_list', TOOL_TEXTS.thread_list, {}, async () => service.list(key)),
        tool('thread_report', TOOL_TEXTS.thread_report, { thread }, async (input) =>
          service.report(key, input),
        ),
        tool('owner_ask', TOOL_TEXTS.owner_ask, ask, async (input) => pm.ask(key, input)),
        tool('pm_inbox', TOOL_TEXTS.pm_inbox, {}, async () => pm.inbox(key)),
        ...(remote
          ? [tool('computer_start', TOOL_TEXTS.computer_start, work, (input) => remote.startWork(key, input))]
          : []),
      ]
    },
  )

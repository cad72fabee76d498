import type { MeetingRecord } from './meeting-record'
import { meetingDay } from './meeting-title'

const MAX_TITLE = 200
/** The headings that all minutes with notes have are no titles. */
const HEADING = /^#{1,6}[ \t]+(?!(?:메모|대화)[ \t]*\r?$)(\S.*?)[ \t]*\r?$/m
/** A speaker's line above a paragraph: "**name** 00:12". */
const SPEAKER = /^\*\*(.+)\*\* \d+:\d\d[ \t]*\r?$/gm

/**
 * The title and the speakers under which minutes are shared. Both come from the text alone, since the person may have
 * taken a name out of it.
 */
export const sharedMinutes = (
  markdown: string,
  meeting: Pick<MeetingRecord, 'startedAt'>,
): { title: string; speakers: string[] } => ({
  title: (HEADING.exec(markdown)?.[1] ?? `회의록 · ${meetingDay(meeting)}`).slice(0, MAX_TITLE),
  speakers: [...new Set([...markdown.matchAll(SPEAKER)].map(([, name = '']) => name))],
})

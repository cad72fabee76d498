/*
 * Defines the four tools that let an agent work on timeline files. Each handler waits for the
 * timeline service, calls it with the conversation's folder, and passes the result to a text
 * function, whose answer becomes the tool's result. Exports also carry the session key and may
 * wait a limited time for the film, while the other tools answer as soon as the service does.
 */
import path from 'node:path'
import type { TimelineService } from '../../timeline'
import { type ToolKit, type Tools, toolText } from '../../tool-servers'
import { ANSWER_WITHIN_S } from './answer-within'
import {
  addedSubtitles,
  checkReport,
  drawnFrames,
  exported,
  exporting,
  notExported,
  TIMELINE_FIELD_TEXTS,
  TIMELINE_TOOL_TEXTS,
} from './timeline-texts'

interface TimelineToolDeps {
  timelines(): Promise<TimelineService>
  sessionKey: string
  /** The conversation's folder. */
  cwd: string
}

/** The tools with which agents check, view, export and subtitle their timeline files. */
export const timelineTools =
  ({ timelines, sessionKey, cwd }: TimelineToolDeps) =>
  ({ tool, z }: ToolKit): Tools => {
    const texts = TIMELINE_TOOL_TEXTS
    const words = TIMELINE_FIELD_TEXTS
    const name = z.string().describe(words.name)
    const at = z.array(z.number()).describe(words.at)
    const width = z.number().optional().describe(words.width)
    const wait = z.number().optional().describe(words.wait)
    const file = z.string().describe(words.file)

    return [
      tool('video_timeline_check', texts.check, { name }, async ({ name }) => {
        const result = await (await timelines()).check(cwd, name)
        // The full report is sent in both cases. Errors also mark the result as failed; warnings
        // alone do not.
        return toolText(checkReport(result), result.errors.length > 0)
      }),

      tool('video_timeline_frames', texts.frames, { name, at, width }, async ({ name, at, width }) => {
        const drawn = await (await timelines()).frames(cwd, name, at, width)
        const pictures = drawn.frames.map(({ data, mediaType: mimeType }) => {
          return { type: 'image' as const, data, mimeType }
        })
        // The text comes first, since it tells which time each picture belongs to.
        return { content: [...toolText(drawnFrames(name, at)).content, ...pictures] }
      }),

      tool('video_timeline_export', texts.export, { name, wait_seconds: wait }, async (input) => {
        // Taken before the service is opened, so that opening it and starting the export count
        // towards the time limit of the answer.
        const began = Date.now()
        const service = await timelines()
        // `warnings` is split off so that `started` can serve as the view below.
        const { warnings, ...started } = await service.export(sessionKey, cwd, input.name)
        const left = ANSWER_WITHIN_S * 1000 - (Date.now() - began)
        // The agent's wish is cut to the time that is left. If 3 s have passed, a wish of 600 s
        // becomes ANSWER_WITHIN_S minus 3 s. A negative wish or a used-up limit gives 0.
        const waitMs = Math.max(0, Math.min((input.wait_seconds ?? 0) * 1000, left))
        const view = (await service.exports.waitFor(started.id, waitMs)) ?? started
        // A running export is a normal answer, not an error. Once it has stopped running, a view
        // without a file means that no film was made.
        if (view.state === 'running') return toolText(exporting(view, warnings))
        if (!view.file) return toolText(notExported(view), true)
        // The view's paths are relative to the conversation's folder; the person needs the full
        // ones.
        const srt = view.srt && path.join(cwd, view.srt)
        return toolText(exported(view.name, path.join(cwd, view.file), view.seconds ?? 0, srt, warnings))
      }),

      tool('video_timeline_srt', texts.srt, { name, file }, async ({ name, file }) =>
        toolText(addedSubtitles(file, await (await timelines()).addSubtitles(cwd, name, file))),
      ),
    ]
  }

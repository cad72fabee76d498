/*
 * Shows the desk's note above the timeline editor. The editor gets the conversation's timelines
 * and results, may change them only in "full" mode, and loads files through a callback bound to
 * this session, which treats audio like video.
 */
import { lazyComponent } from '../../kit'
import { isAudioFile, isVideoFile } from '../media-file'
import { loadPicture, loadVideo } from '../results/load-media'
import type { ViewProps } from './make-view'
import { DeskNote } from './status-lines'

/**
 * The dynamic import keeps the editor out of this module's static imports.
 */
const TimelineEditor = lazyComponent(
  async () => (await import('../../timeline/timeline-editor')).TimelineEditor,
)

/** The view in which the person cuts the clips of the conversation's timelines. */
export const EditView = ({ client, shell, sessionKey, work, desk, mode, timelines }: ViewProps) => (
  <>
    <div className="px-4 pb-2 empty:hidden">{desk.state.note && <DeskNote desk={desk} />}</div>
    <TimelineEditor
      client={client}
      shell={shell}
      sessionKey={sessionKey}
      work={timelines}
      results={work.results}
      editable={mode === 'full'}
      load={(file) =>
        (isVideoFile(file) || isAudioFile(file) ? loadVideo : loadPicture)(client, sessionKey, file)
      }
    />
  </>
)

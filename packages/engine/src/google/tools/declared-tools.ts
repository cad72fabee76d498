import { type Fields, fields } from '@pelmoria/contract'
import type { OwnCall, ServerTools } from '../../approvals'
import type { FoundItems } from './found-items'
import { hasAttachments, mailLines, oneLine, sharedLine, uploadLine } from './mail-card'

/** What agents may do with the person's mail and files. Their answers hold what others wrote. */
export const googleTools = (found: FoundItems): ServerTools => {
  // What is read, shared or trashed stands in the call as an id only.
  const title = (input: unknown) => oneLine(found.titleOf(fields(input).id))
  const reads: ServerTools[string] = (input) => ({
    unasked: 'auto',
    // The service is asked for its own things by name or id; an address could be anybody's.
    sends: JSON.stringify(input).includes('://'),
    more: (input) => [title(input)],
  })
  const trashes: OwnCall = { unasked: 'all', more: (input) => [title(input)] }
  const sends = ({ attachments }: Fields): OwnCall => ({
    unasked: 'all',
    attaches: attachments,
    more: mailLines,
  })
  return {
    search_mail: reads,
    read_mail: reads,
    read_attachment: reads,
    send_mail: sends,
    draft_mail: (input) => (hasAttachments(input) ? sends(input) : { unasked: 'auto' }),
    trash_mail: trashes,
    search_files: reads,
    read_file: reads,
    upload_file: ({ path }) => ({
      unasked: 'all',
      attaches: [path],
      more: (_, { cwd }) => [uploadLine(path, cwd)],
    }),
    share_file: { unasked: 'all', more: (input) => [title(input), sharedLine(input)] },
    trash_file: trashes,
  }
}

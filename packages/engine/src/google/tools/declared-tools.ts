import { type Fields, fields } from '@pelmoria/contract'
import type { OwnCall, ServerTools } from '../../approvals'
import type { FoundItems } from './found-items'
import { hasAttachments, mailLines, oneLine, sharedLine, uploadLine } from './mail-card'

/**
 * What the permission check needs to know about the agents' tools for mail and files: when they need consent, and what
 * their cards show. Their results contain untrusted text.
 */
export const googleTools = (found: FoundItems): ServerTools => {
  // To read, share or trash an item, the agent gives only its id. The person's card shows the title.
  const title = (input: unknown) => oneLine(found.titleOf(fields(input).id))
  const reads: ServerTools[string] = (input) => ({
    unasked: 'auto',
    // Names and ids only reach Google itself, but an address in the input could send data anywhere.
    sends: JSON.stringify(input).includes('://'),
    more: (input) => [title(input)],
  })
  const trashes: OwnCall = { unasked: 'all', more: (input) => [title(input)] }
  const sendsMail = ({ attachments }: Fields): OwnCall => ({
    unasked: 'all',
    attaches: attachments,
    more: mailLines,
  })
  return {
    search_mail: reads,
    read_mail: reads,
    read_attachment: reads,
    send_mail: sendsMail,
    // A new draft only waits in the person's own mailbox.
    draft_mail: (input) =>
      hasAttachments(input) ? sendsMail(input) : { unasked: 'auto', sends: input.draftId !== undefined },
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

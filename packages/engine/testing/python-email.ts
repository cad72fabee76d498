/*
 * Lets Python's standard mail parser read a message, as a second opinion that does not depend on
 * the engine's code. The raw bytes go to the script's standard input, and its findings come back
 * as JSON on standard output.
 */
import { execFileSync } from 'node:child_process'

/**
 * `walk` also yields the message itself, so `defects` covers the top-level headers as well as
 * those of the parts. A message without a text body makes `get_content` fail; Python then exits
 * with an error and `execFileSync` throws.
 */
const SCRIPT = `
import base64, email, email.policy, json, sys
mail = email.message_from_bytes(sys.stdin.buffer.read(), policy=email.policy.default)
people = lambda name: [[one.display_name, one.addr_spec] for one in mail[name].addresses] if mail[name] else []
parts = list(mail.walk())
# A file name stands in two forms, of which the older is an encoded word between quotation marks.
headers = [value for part in parts for name, value in part.items() if not (part.get_filename() and name.startswith('Content-'))]
json.dump({
  'headers': mail.keys(),
  'to': people('To'), 'cc': people('Cc'), 'bcc': people('Bcc'),
  'subject': mail['Subject'], 'inReplyTo': mail['In-Reply-To'], 'references': mail['References'],
  'text': mail.get_body().get_content(),
  'files': [[one.get_filename(), one.get_content_type(), base64.b64encode(one.get_payload(decode=True)).decode()] for one in mail.iter_attachments()],
  'fileTexts': [one.get_content() for one in mail.iter_attachments() if one.get_content_maintype() == 'text'],
  'defects': [repr(defect) for one in parts + headers for defect in one.defects],
}, sys.stdout)
`

/** Parses a message with Python's `email` package. People are [name, address], files [name, type, base64]. */
export const readWithPython = (raw: Buffer | undefined): unknown =>
  JSON.parse(execFileSync('python3', ['-I', '-c', SCRIPT], { input: raw, encoding: 'utf8' }))

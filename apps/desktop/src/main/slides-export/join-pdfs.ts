import { PDFDocument } from '@cantoo/pdf-lib'

/** Joins the first page of each PDF. A slide is one page even if its content was printed on several. */
export async function joinPdfs(pdfs: readonly Uint8Array[]): Promise<Uint8Array> {
  const joined = await PDFDocument.create({ updateMetadata: false })
  for (const pdf of pdfs) {
    for (const page of await joined.copyPages(await PDFDocument.load(pdf), [0])) joined.addPage(page)
  }
  return joined.save()
}

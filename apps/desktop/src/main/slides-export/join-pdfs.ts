import { PDFDocument } from '@cantoo/pdf-lib'

/** The first page of each, in order: a slide is one page even when its content printed onto more. */
export async function joinPdfs(pdfs: readonly Uint8Array[]): Promise<Uint8Array> {
  const joined = await PDFDocument.create({ updateMetadata: false })
  for (const pdf of pdfs) {
    for (const page of await joined.copyPages(await PDFDocument.load(pdf), [0])) joined.addPage(page)
  }
  return joined.save()
}

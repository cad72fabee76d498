import type { CardFields } from '@pelmoria/contract'

/** The three lines that the list shows for a card. */
export const cardLines = ({ name, company, department, position, mobile, tel, email }: CardFields) => ({
  title: name || company || email || mobile || tel,
  work: [company, department, position].filter((part) => part && part !== (name || company)).join(' · '),
  contact: [mobile, tel, email].filter(Boolean).join(' · '),
})

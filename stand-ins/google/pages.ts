/*
 * Builds the HTML that people see when they grant access and when they look into a folder. Both
 * pages are put together as strings and get their frame, style and heading from one shared
 * function. Names, addresses and query values pass through the escaping at the end before they
 * enter the markup, while ids go in as they are.
 */
import type { Answer } from '../stand-in.ts'
import { FOLDER_TYPE, type DriveFile, type GoogleAccount } from './records.ts'

/** Lets people allow, leave Drive out, or refuse. What the application has asked for travels on in hidden fields. */
export function consentPage(people: readonly GoogleAccount[], query: URLSearchParams): Answer {
  const choices = people.map(
    ({ sub, email }, index) =>
      `<label><input type="radio" name="account" value="${sub}"${index === 0 ? ' checked' : ''}> ${escape(email)}</label>`,
  )
  // Repeated names are kept, each as a field of its own.
  const hidden = [...query].map(
    ([name, value]) => `<input type="hidden" name="${escape(name)}" value="${escape(value)}">`,
  )
  // The browser leaves out drive when the box is not ticked, and sends refuse only when Cancel was
  // pressed.
  return page(
    'Lunet wants to access your Google Account',
    `<p>A stand-in for Google: nothing leaves this computer.</p>
<form action="/consent">${hidden.join('')}
<fieldset><legend>Account</legend>${choices.join('')}</fieldset>
<fieldset><legend>Lunet may</legend>
<label><input type="checkbox" name="drive" checked> see and manage the Google Drive files that it makes</label></fieldset>
<p><button>Allow</button> <button name="refuse" value="1">Cancel</button></p></form>`,
  )
}

/** What lies in a folder, as people see it in their browser. They can throw things away. */
export function folderPage(files: ReadonlyMap<string, DriveFile>, id: string): Answer {
  const folder = files.get(id)
  if (!folder) return { ...page('This folder is gone', ''), status: 404 }
  // Direct children alone: what lies in a subfolder appears on that folder's own page and is not
  // in the count.
  const inside = [...files.values()].filter(({ parents, trashed }) => parents.includes(id) && !trashed)
  const entries = inside.map((file) => {
    const isFolder = file.mimeType === FOLDER_TYPE
    const address = isFolder ? `/drive/folders/${file.id}` : `/drive/content/${file.id}`
    const picture = file.mimeType.startsWith('image/') ? `<img src="${address}" alt="">` : ''
    return `<li><a href="${address}">${isFolder ? '📁' : picture} ${escape(file.name)}</a> ${trashButton(file.id)}</li>`
  })
  return page(
    folder.name,
    `<p>${escape(folder.owner.email)} · ${inside.length} ${trashButton(id)}
<a href="/permissions/end/${folder.owner.sub}">Take Lunet's access away</a></p><ul>${entries.join('')}</ul>`,
  )
}

export function page(title: string, content: string): Answer {
  // The title is escaped here, so callers pass it plain; content goes in as finished markup, so
  // callers escape what they put into it.
  return {
    headers: { 'content-type': 'text/html; charset=utf-8' },
    body: `<!doctype html><html lang="en"><meta charset="utf-8"><title>${escape(title)}</title><style>
body { font: 16px system-ui; max-width: 60rem; margin: 3rem auto; padding: 0 1rem }
label { display: block; margin: .4rem 0 } fieldset { border: 1px solid #ccc; margin: 1rem 0 }
button { font: inherit; padding: .3rem 1rem } ul { list-style: none; padding: 0; display: flex; flex-wrap: wrap; gap: 1rem }
li { width: 11rem; overflow-wrap: anywhere; font-size: .8rem } img { display: block; max-width: 100%; height: 8rem; object-fit: contain }
</style><h1>${escape(title)}</h1>${content}</html>`,
  }
}

function trashButton(id: string): string {
  return `<a href="/drive/trash/${id}">Remove</a>`
}

function escape(text: string): string {
  // One pass, so the ampersands it writes are not replaced again: < becomes &#60;. Quotes are
  // included because values also stand inside attributes.
  return text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`)
}

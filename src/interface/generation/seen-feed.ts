import type { FeedBlock } from './feed-blocks.ts'

let seenLast: FeedBlock[] = []

/** The newest images as they stood when the start page was left: it opens with them, and asks what has changed. */
export function seenFeed(): FeedBlock[] {
  return seenLast
}

export function rememberFeed(newest: FeedBlock[]): void {
  seenLast = newest
}

/** For an image that is deleted while another page is open: the feed doesn't open with it. */
export function forgetDeletedImage(fileName: string): void {
  seenLast = seenLast.filter(({ generation }) => generation?.fileName !== fileName)
}

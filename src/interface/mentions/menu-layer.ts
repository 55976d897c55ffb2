/** Lists of a prompt bar lie over the page; those of a bar in a dialog or drawer lie over that. */
export function menuLayer(raised: boolean): string {
  return raised ? 'z-(--layer-menu)' : 'z-(--layer-page-menu)'
}

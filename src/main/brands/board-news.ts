type BoardListener = (brandId: string) => void

let listener: BoardListener = () => {}

/** A brand's first post waits for its board. Posts build on brands, so the start-up code hands the listener in. */
export function onBoardPicture(given: BoardListener): void {
  listener = given
}

/** Called with each picture of a board that was drawn, or failed. */
export function tellOfBoardPicture(brandId: string): void {
  listener(brandId)
}

/** Whole quotations, as English, Polish, German and French texts mark them. Many a Pole closes „so" on the keyboard. */
export const QUOTATIONS = /„[^“”]*[“”]|„[^"]*"|“[^”]*”|«[^»]*»|»[^«]*«|"[^"]*"/g

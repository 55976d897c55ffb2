import './try.ts'

import './check.ts'

// Wine starts Windows' desktop for the first program that asks for it, as a child that keeps its output open. So the first
// one is the test runner itself: of a test's own process nobody would see the end.
require('koffi').load('user32.dll').func('intptr GetDesktopWindow()')()

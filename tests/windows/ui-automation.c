/* UI Automation for the plain controls of Windows, which Wine 8 lacks. The header tells where each method stands. */
#define INITGUID
#include <windows.h>
#include <ole2.h>
#include "/usr/include/wine/wine/windows/uiautomationcore.h"
#include "/usr/include/wine/wine/windows/uiautomationclient.h"

typedef struct { const IUIAutomationElementVtbl *methods; HWND window; LONG holders; } Element;
static const struct { const WCHAR *window, *kind; CONTROLTYPEID type; } kinds[] = {
  {L"Button", L"button", UIA_ButtonControlTypeId}, {L"Edit", L"edit", UIA_EditControlTypeId},
  {L"Static", L"text", UIA_TextControlTypeId},     {L"msctls_trackbar32", L"slider", UIA_SliderControlTypeId},
  {L"SysListView32", L"list", UIA_ListControlTypeId}, {L"", L"pane", UIA_PaneControlTypeId},
};

static int kindOf(void *element) {
  WCHAR name[64];
  int kind = 0;
  GetClassNameW(((Element *)element)->window, name, 64);
  while (*kinds[kind].window && _wcsicmp(kinds[kind].window, name)) kind++;
  return kind;
}

static ULONG WINAPI hold(IUIAutomationElement *element) { return InterlockedIncrement(&((Element *)element)->holders); }
static ULONG WINAPI release(IUIAutomationElement *element) {
  ULONG left = InterlockedDecrement(&((Element *)element)->holders);
  if (!left) HeapFree(GetProcessHeap(), 0, element);
  return left;
}
static HRESULT WINAPI getType(IUIAutomationElement *element, CONTROLTYPEID *type) {
  *type = kinds[kindOf(element)].type;
  BOOL severalLines = GetWindowLongW(((Element *)element)->window, GWL_STYLE) & ES_MULTILINE;
  if (*type == UIA_EditControlTypeId && severalLines) *type = UIA_DocumentControlTypeId;
  return S_OK;
}
static HRESULT WINAPI getKind(IUIAutomationElement *element, BSTR *kind) {
  return *kind = SysAllocString(kinds[kindOf(element)].kind), S_OK;
}
static HRESULT WINAPI getName(IUIAutomationElement *element, BSTR *name) {
  WCHAR text[256] = L"";
  DWORD_PTR length;
  SendMessageTimeoutW(((Element *)element)->window, WM_GETTEXT, 256, (LPARAM)text, SMTO_ABORTIFHUNG, 1000, &length);
  WCHAR *letter = wcschr(text, L'&'); // the mark of a shortcut letter is no part of the name
  if (letter) memmove(letter, letter + 1, wcslen(letter) * sizeof *letter);
  return *name = SysAllocString(text), S_OK;
}
static HRESULT WINAPI isPassword(IUIAutomationElement *element, BOOL *password) {
  LONG style = GetWindowLongW(((Element *)element)->window, GWL_STYLE);
  return *password = kinds[kindOf(element)].type == UIA_EditControlTypeId && (style & ES_PASSWORD), S_OK;
}
static const IUIAutomationElementVtbl elementMethods = {
  .AddRef = hold, .Release = release, .get_CurrentControlType = getType, .get_CurrentLocalizedControlType = getKind,
  .get_CurrentName = getName, .get_CurrentIsPassword = isPassword,
};

static HRESULT elementFor(HWND window, IUIAutomationElement **element) {
  *element = NULL;
  if (!window || window == GetDesktopWindow()) return S_OK;
  Element *made = HeapAlloc(GetProcessHeap(), 0, sizeof *made);
  *made = (Element){&elementMethods, window, 1};
  return *element = (void *)made, S_OK;
}

static ULONG WINAPI stays(void *self) { return 1; }
static HRESULT WINAPI getParent(IUIAutomationTreeWalker *self, IUIAutomationElement *of, IUIAutomationElement **parent) {
  return elementFor(GetAncestor(((Element *)of)->window, GA_PARENT), parent);
}
static const IUIAutomationTreeWalkerVtbl walkerMethods = {.Release = (void *)stays, .GetParentElement = getParent};
static const IUIAutomationTreeWalkerVtbl *walker = &walkerMethods;

static HRESULT WINAPI itself(void *self, REFIID face, void **same) { return *same = self, S_OK; }
static HRESULT WINAPI atPoint(IUIAutomation *self, POINT point, IUIAutomationElement **element) {
  return elementFor(WindowFromPoint(point), element);
}
static HRESULT WINAPI withFocus(IUIAutomation *self, IUIAutomationElement **element) {
  GUITHREADINFO info = {sizeof info};
  GetGUIThreadInfo(0, &info);
  return elementFor(info.hwndFocus, element);
}
static HRESULT WINAPI getWalker(IUIAutomation *self, IUIAutomationTreeWalker **found) { return *found = (void *)&walker, S_OK; }
static const IUIAutomationVtbl automationMethods = {
  .QueryInterface = (void *)itself, .AddRef = (void *)stays, .Release = (void *)stays, .ElementFromPoint = atPoint,
  .GetFocusedElement = withFocus, .get_ControlViewWalker = getWalker,
};
static const IUIAutomationVtbl *automation = &automationMethods;

static HRESULT WINAPI make(IClassFactory *self, IUnknown *outer, REFIID face, void **made) {
  return *made = &automation, IsEqualIID(face, &IID_IUIAutomation) ? S_OK : E_NOINTERFACE;
}
static const IClassFactoryVtbl factoryMethods = {(void *)itself, (void *)stays, (void *)stays, make};
static const IClassFactoryVtbl *factory = &factoryMethods;

__declspec(dllexport) HRESULT WINAPI DllGetClassObject(REFCLSID kind, REFIID face, void **made) {
  return *made = &factory, IsEqualCLSID(kind, &CLSID_CUIAutomation) ? S_OK : CLASS_E_CLASSNOTAVAILABLE;
}
__declspec(dllexport) HRESULT WINAPI DllRegisterServer(void) {
  static const WCHAR file[] = L"C:\\windows\\system32\\ui-automation.dll";
  WCHAR key[100], id[40];
  StringFromGUID2(&CLSID_CUIAutomation, id, 40);
  wsprintfW(key, L"Software\\Classes\\CLSID\\%s\\InprocServer32", id);
  return RegSetKeyValueW(HKEY_LOCAL_MACHINE, key, NULL, REG_SZ, file, sizeof file) ? E_FAIL : S_OK;
}

#pragma once

#include "Soon.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <signal.h>
#include <string>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>
#include <xcb/xcb.h>
#include <xcb/xtest.h>

// A virtual X server (Xvfb) with the window of a host on it. It also plays the user's mouse and keyboard.
class VirtualScreen {
public:
    // With `dpi`, the server reports this pixel density as desktops do, and its screen has more pixels in
    // proportion.
    explicit VirtualScreen(int hostDepth = 24, int dpi = 0) : density(std::max(1.0, dpi / 96.0))
    {
        int numbers[2];
        if (pipe(numbers) != 0)
            return;
        server = fork();
        if (server == 0) {
            prctl(PR_SET_PDEATHSIG, SIGTERM);    // ends the server also when the test crashes
            close(numbers[0]);
            freopen("/dev/null", "w", stderr);
            const std::string to = std::to_string(numbers[1]);
            const std::string size =
                std::to_string(int(1280 * density)) + "x" + std::to_string(int(800 * density)) + "x24";
            execlp("Xvfb", "Xvfb", "-displayfd", to.c_str(), "-screen", "0", size.c_str(), "-nolisten", "tcp",
                   static_cast<char*>(nullptr));
            _exit(127);
        }
        close(numbers[1]);
        std::string display = ":";
        for (char digit; read(numbers[0], &digit, 1) == 1 && digit != '\n';)
            display += digit;
        close(numbers[0]);
        setenv("DISPLAY", display.c_str(), 1);

        connection = xcb_connect(nullptr, nullptr);
        if (xcb_connection_has_error(connection))
            return;
        if (dpi) {
            const std::string resources = "*font:\tfixed\nXft.dpi:\t" + std::to_string(dpi) + "\n";
            xcb_change_property(connection, XCB_PROP_MODE_REPLACE, root(), XCB_ATOM_RESOURCE_MANAGER,
                                XCB_ATOM_STRING, 8, uint32_t(resources.size()), resources.data());
        }
        openHost(hostDepth);
    }

    ~VirtualScreen()
    {
        xcb_disconnect(connection);
        kill(server, SIGTERM);
        waitpid(server, nullptr, 0);
    }

    bool works() const { return host != 0; }
    void* hostWindow() const { return reinterpret_cast<void*>(uintptr_t(host)); }

    void closeHost()
    {
        xcb_destroy_window(connection, host);
        sync();
    }
    void hideHost()
    {
        xcb_unmap_window(connection, host);
        sync();
    }
    void showHost()
    {
        xcb_map_window(connection, host);
        sync();
    }
    void moveHost(int x, int y)
    {
        const uint32_t place[] = {uint32_t(left = x), uint32_t(top = y)};
        xcb_configure_window(connection, host, XCB_CONFIG_WINDOW_X | XCB_CONFIG_WINDOW_Y, place);
        sync();
    }

    struct Area {
        int left, top, right, bottom;
        bool holds(const Area& other) const
        {
            return left <= other.left && top <= other.top && right >= other.right && bottom >= other.bottom;
        }
    };
    // Declares an area of the screen as a monitor. The first call replaces the monitor that covers the whole
    // screen. Returns whether the server has accepted the monitor.
    bool addMonitor(const Area& area)
    {
        const char* const output = monitors > 0 ? "none" : "screen";
        char command[100];
        std::snprintf(command, sizeof command, "xrandr --setmonitor %d %d/1x%d/1+%d+%d %s >&2", monitors++,
                      area.right - area.left, area.bottom - area.top, area.left, area.top, output);
        return std::system(command) == 0;
    }

    // Converts a point of the host's window into its place on the screen, which is returned as an empty area.
    Area onScreen(int x, int y) const { return {left + x, top + y, left + x, top + y}; }
    // Returns the areas of all windows but the host's, such as menus.
    std::vector<Area> popUps() const
    {
        std::vector<Area> found;
        Answer<xcb_query_tree_reply_t> tree(
            xcb_query_tree_reply(connection, xcb_query_tree(connection, root()), nullptr), std::free);
        for (int i = 0; tree && i < xcb_query_tree_children_length(tree.get()); ++i) {
            const uint32_t window = xcb_query_tree_children(tree.get())[i];
            Answer<xcb_get_geometry_reply_t> place(
                xcb_get_geometry_reply(connection, xcb_get_geometry(connection, window), nullptr), std::free);
            if (window != host && place)
                found.push_back({place->x, place->y, place->x + place->width, place->y + place->height});
        }
        return found;
    }

    // Returns the colour that the screen shows at a point of the host's window, 0xRRGGBB.
    uint32_t pixel(int x, int y) const
    {
        auto cookie = xcb_get_image(connection, XCB_IMAGE_FORMAT_Z_PIXMAP, root(), int16_t(left + x),
                                    int16_t(top + y), 1, 1, ~0u);
        std::unique_ptr<xcb_get_image_reply_t, void (*)(void*)> answer(
            xcb_get_image_reply(connection, cookie, nullptr), std::free);
        uint32_t colour = 0;
        if (answer)
            std::memcpy(&colour, xcb_get_image_data(answer.get()), 4);
        return colour & 0xFFFFFF;
    }

    void point(int x, int y) { act(XCB_MOTION_NOTIFY, 0, left + x, top + y); }
    void press(int button = 1) { act(XCB_BUTTON_PRESS, button); }
    void release(int button = 1) { act(XCB_BUTTON_RELEASE, button); }
    void click(int x, int y, int button = 1)
    {
        point(x, y);
        press(button);
        release(button);
    }
    // Clicks until a menu opens, which takes the keyboard. Waits between the clicks: a panel that is late
    // would otherwise open the menu with one click, and close it with the next.
    bool opensMenu(int x, int y)
    {
        return soon([&] {
            click(x, y);
            return soon([&] { return !keyboardIsFree(); }, std::chrono::seconds(1));
        });
    }
    void pressKey(int code) { act(XCB_KEY_PRESS, code); }
    void releaseKey(int code) { act(XCB_KEY_RELEASE, code); }
    void key(int code)
    {
        pressKey(code);
        releaseKey(code);
    }

    void focusHost() { xcb_set_input_focus(connection, XCB_INPUT_FOCUS_PARENT, host, XCB_CURRENT_TIME); }
    // Returns the keys that the host's window has received since the last call: the codes of pressed keys,
    // and the negative codes of released ones.
    std::vector<int> keysOfHost()
    {
        sync();
        std::vector<int> keys;
        for (; xcb_generic_event_t* event = xcb_poll_for_event(connection); std::free(event)) {
            const int key = reinterpret_cast<xcb_key_press_event_t*>(event)->detail;
            if (event->response_type == XCB_KEY_PRESS || event->response_type == XCB_KEY_RELEASE)
                keys.push_back(event->response_type == XCB_KEY_PRESS ? key : -key);
        }
        return keys;
    }
    // Grabs the keyboard for the host, whichever window has the focus. Returns false if another client has
    // grabbed it.
    bool holdKeyboard()
    {
        std::unique_ptr<xcb_grab_keyboard_reply_t, void (*)(void*)> answer(
            xcb_grab_keyboard_reply(connection,
                                    xcb_grab_keyboard(connection, 1, root(), XCB_CURRENT_TIME,
                                                      XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC),
                                    nullptr),
            std::free);
        return answer && answer->status == XCB_GRAB_STATUS_SUCCESS;
    }
    void releaseKeyboard()
    {
        xcb_ungrab_keyboard(connection, XCB_CURRENT_TIME);
        sync();
    }
    bool keyboardIsFree()
    {
        const bool isFree = holdKeyboard();
        releaseKeyboard();
        return isFree;
    }

    uint32_t focus() const
    {
        std::unique_ptr<xcb_get_input_focus_reply_t, void (*)(void*)> answer(
            xcb_get_input_focus_reply(connection, xcb_get_input_focus(connection), nullptr), std::free);
        return answer ? answer->focus : 0;
    }

private:
    template <class Reply>
    using Answer = std::unique_ptr<Reply, void (*)(void*)>;

    const xcb_screen_t& screen() const { return *xcb_setup_roots_iterator(xcb_get_setup(connection)).data; }
    uint32_t root() const { return screen().root; }
    void sync() const { focus(); }

    void openHost(int depth)
    {
        uint32_t visual = screen().root_visual;
        for (auto kind = xcb_screen_allowed_depths_iterator(&screen()); kind.rem; xcb_depth_next(&kind))
            if (kind.data->depth == depth && xcb_depth_visuals_length(kind.data) > 0)
                visual = xcb_depth_visuals(kind.data)->visual_id;
        uint32_t colours = xcb_generate_id(connection);
        xcb_create_colormap(connection, XCB_COLORMAP_ALLOC_NONE, colours, root(), visual);
        host = xcb_generate_id(connection);
        const uint32_t values[] = {0, 0, XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE, colours};
        xcb_create_window(connection, uint8_t(depth), host, root(), left, top, uint16_t(1000 * density),
                          uint16_t(400 * density), 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, visual,
                          XCB_CW_BACK_PIXEL | XCB_CW_BORDER_PIXEL | XCB_CW_EVENT_MASK | XCB_CW_COLORMAP,
                          values);
        xcb_map_window(connection, host);
        sync();
    }

    void act(uint8_t what, int detail, int x = 0, int y = 0)
    {
        xcb_test_fake_input(connection, what, uint8_t(detail), XCB_CURRENT_TIME, root(), int16_t(x),
                            int16_t(y), 0);
        sync();
    }

    const double density;
    xcb_connection_t* connection = nullptr;
    pid_t server = -1;
    uint32_t host = 0;
    int left = 150, top = 150;    // position of the host's window on the screen
    int monitors = 0;
};
